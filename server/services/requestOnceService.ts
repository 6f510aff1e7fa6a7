import { hash } from 'node:crypto';
import type { Request } from 'express';
import { db } from '../lib/database.ts';
import { HttpError, UniqueViolationError } from '../lib/errors.ts';
import { CompletedRequest } from '../model/completedRequest.ts';
import { readText } from '../utils/input.ts';

/**
 * Carries a request out once, however often it comes: a device that lost the answer asks again under the same
 * `request_id` and gets the first answer. A request that is refused leaves no trace.
 */
export async function requestOnce<Answer>(
  { path, user, body }: Request,
  operation: string,
  work: () => Promise<Answer>,
): Promise<Answer> {
  const request_id = readText(body.request_id);
  if (!request_id) return work();
  // Somebody without a company is refused by the work itself.
  const company_id = user.company_id ?? 0;
  const body_digest = hash('sha256', JSON.stringify([path, body]));
  try {
    return await db.transaction(async () => {
      // Claims the id first: the same request again waits here until this one has ended.
      const claim = await CompletedRequest.create({ company_id, request_id, operation, body_digest }).catch(
        isTaken,
      );
      const answer = await work();
      await claim.save({ answer });
      return answer;
    });
  } catch (error) {
    if (!(error instanceof Taken)) throw error;
  }
  const first = await CompletedRequest.findOne({ where: { company_id, request_id } });
  if (first?.operation !== operation || first.body_digest !== body_digest) {
    throw new HttpError(409, 'This request_id belongs to another request');
  }
  return first.answer as Answer;
}

class Taken extends Error {}

function isTaken(error: unknown): never {
  throw error instanceof UniqueViolationError ? new Taken() : error;
}
