import { hash } from 'node:crypto';
import type { Request } from 'express';
import { db } from '../lib/database.ts';
import { HttpError, UniqueViolationError } from '../lib/errors.ts';
import { above, below, not } from '../lib/model/conditions.ts';
import { stamp } from '../lib/model/values.ts';
import { CompletedRequest } from '../model/completedRequest.ts';
import { readText } from '../utils/input.ts';
import { removeImages } from './fileService.ts';

/**
 * Carries a request out once, however often it comes: a device that lost the answer asks again under the same
 * `request_id` and gets the first answer. A request that is refused leaves no trace. An account at a counter is charged
 * once, also by a device that has forgotten it.
 */
export async function requestOnce<Answer>(request: Request, work: () => Promise<Answer>): Promise<Answer> {
  const { method, baseUrl, path, user, body = {} } = request;
  const request_id = readText(body.request_id);
  if (!request_id) return work();
  // Somebody without a company is refused by the work itself.
  const { company_id } = user;
  const tab_id = readText(body.tab_id) || null;
  const body_digest = hash('sha256', JSON.stringify([method, path, body]));
  try {
    const answer = await db.transaction(async () => {
      // Claims the id first: the same request again waits here until this one has ended.
      const claimed = { company_id, request_id, tab_id, operation: baseUrl, body_digest };
      const claim = await CompletedRequest.create(claimed).catch(isTaken);
      const answer = await work();
      await claim.save({ answer });
      return answer;
    });
    // Nobody waits for this.
    forgetOldAnswers().catch(console.error);
    return answer;
  } catch (error) {
    if (!(error instanceof Taken)) throw error;
  }
  const first = await CompletedRequest.findOne({ where: { company_id, request_id } });
  if (!first) throw new HttpError(409, 'This account was charged before');
  if (first.operation === GIVEN_UP) throw new HttpError(409, 'The first try was not stored');
  if (first.body_digest !== body_digest) {
    throw new HttpError(409, 'This request_id belongs to another request');
  }
  await removeImages(request);
  return (first.answer ?? { message: 'The request was carried out before' }) as Answer;
}

/** Nobody carries out a request with this one's id any more. */
const GIVEN_UP = 'givenUp';

/**
 * What a request has stored whose answer was lost; null when it was not carried out. It may still be on its way, so that
 * its id is taken then: nobody is told that nothing is stored, and finds it stored later.
 */
export async function findLostAnswer(company_id: number, request_id: string): Promise<unknown> {
  const own = { company_id, request_id };
  try {
    // Waits for the request itself, where that is being carried out.
    await CompletedRequest.create({ ...own, operation: GIVEN_UP, body_digest: '' });
    return null;
  } catch (error) {
    if (!(error instanceof UniqueViolationError)) throw error;
  }
  const first = await CompletedRequest.findOne({ where: own });
  return first?.operation === GIVEN_UP ? null : ((first?.answer as { data?: unknown } | null)?.data ?? {});
}

class Taken extends Error {}

function isTaken(error: unknown): never {
  throw error instanceof UniqueViolationError ? new Taken() : error;
}

const DAY = 86_400_000;
const DAYS_KEPT = 30;
/** How many are emptied in one go. Between two goes others get their turn at the database. */
const PORTION = 500;

let nextClearing = 0;
/** The last request whose answer is forgotten. */
let cleared = 0;

const KEY = ['completed_request_id'] as const;

/**
 * Once a day. The ids stay for good, because a till may ask after a year in a drawer, and its clock tells nobody how old
 * a request is. The answers take the room, and by then the books tell what was stored.
 */
async function forgetOldAnswers() {
  if (Date.now() < nextClearing) return;
  nextClearing = Date.now() + DAY;
  const isOld = below(stamp(db.dialect, new Date(Date.now() - DAYS_KEPT * DAY)));
  for (;;) {
    const where = { completed_request_id: above(cleared), answer: not(null), created_at: isOld };
    const order = { completed_request_id: 'asc' } as const;
    const oldest = await db.aside(() =>
      CompletedRequest.findAll({ where, order, limit: PORTION, columns: KEY }),
    );
    const keys = oldest.map(({ completed_request_id }) => completed_request_id);
    if (keys.length === 0) return;
    await CompletedRequest.update({ answer: null }, { completed_request_id: keys });
    cleared = keys.at(-1) ?? 0;
  }
}
