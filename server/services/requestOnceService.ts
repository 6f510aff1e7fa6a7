import { hash } from 'node:crypto';
import type { Request } from 'express';
import { db } from '../lib/database.ts';
import { HttpError, UniqueViolationError } from '../lib/errors.ts';
import { User } from '../model/access/user.ts';
import { CompletedRequest } from '../model/completedRequest.ts';
import { readText } from '../utils/input.ts';
import { shortened } from '../utils/shortened.ts';
import { removeImages } from './fileService.ts';

/** What counts here of an answer. */
interface Answer {
  status?: number;
  message?: string;
  data?: unknown;
  refusal?: unknown;
}

/**
 * Opens the transaction in which a request stores what it changes. Under a `request_id` that happens once, however often
 * it comes: a device that lost the answer asks again and gets the first one. A request that is refused leaves no trace.
 * An account at a counter is charged once, also by a device that has forgotten it.
 */
export async function requestOnce<Told extends Answer>(
  request: Request,
  store: () => Promise<Told>,
): Promise<Told> {
  const claimed = readClaim(request);
  const storeStanding = () => requireStanding(request).then(store);
  if (!claimed) return db.transaction(storeStanding);
  try {
    return await db.transaction(async () => {
      // Claims the id first: the same request again waits here until this one has ended.
      const claim = await CompletedRequest.create(claimed).catch(isTaken);
      const answer = await storeStanding();
      if (answer.refusal) await claim.destroy();
      else await claim.save({ answer: whatIsHeardLater(answer) });
      return answer;
    });
  } catch (error) {
    if (!(error instanceof Taken)) throw error;
  }
  const first = await findFirst(claimed);
  await removeImages(request);
  return (first.answer ?? { message: 'The request was carried out before' }) as Told;
}

/**
 * Whoever asks is still there, and stays until the transaction ends. So does the company, which is deleted with its
 * people: what came to one that has gone would lie there for good.
 */
async function requireStanding({ user }: Request) {
  if (!user) return;
  const { user_id } = user;
  if (await User.findOne({ where: { user_id }, columns: ['user_id'], lock: 'shared' })) return;
  throw new HttpError(401, 'Invalid token');
}

/** What was stored, and not all that was answered: long texts and lists are read anew. */
const whatIsHeardLater = ({ status, message, data }: Answer) => ({ status, message, data: shortened(data) });

/** What tells a request from others; nothing where it may be carried out again, or nobody has signed in. */
function readClaim({ method, baseUrl: operation, path, user, body = {} }: Request) {
  const request_id = readText(body.request_id);
  if (!request_id || !user) return undefined;
  return {
    // Somebody without a company is refused by the work itself.
    company_id: user.company_id,
    request_id,
    tab_id: readText(body.tab_id) || null,
    operation,
    body_digest: digestOf([method, operation, path, body]),
  };
}

/** A digest tells a short password to whoever tries them all, so that it knows of none. The same holds for keys. */
const SECRET = /password|secret|token|pin$|key$|^setting_value$/i;

const digestOf = (sent: unknown) =>
  hash(
    'sha256',
    JSON.stringify(sent, (name, value) => (SECRET.test(name) ? undefined : value)),
    'base64url',
  );

async function findFirst({ company_id, request_id, operation, body_digest }: Claim) {
  const first = await CompletedRequest.findOne({ where: { company_id, request_id } });
  if (!first) throw new HttpError(409, 'This account was charged before');
  if (first.operation === GIVEN_UP) throw new HttpError(409, 'The first try was not stored');
  // Digests of earlier versions were longer. They are not compared, and forgotten.
  const isComparable = first.body_digest.length === body_digest.length;
  if (isComparable ? first.body_digest === body_digest : first.operation === operation) return first;
  throw new HttpError(409, 'This request_id belongs to another request');
}

type Claim = NonNullable<ReturnType<typeof readClaim>>;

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
