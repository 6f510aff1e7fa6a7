import { hash } from 'node:crypto';
import type { Request } from 'express';
import { db } from '../lib/database.ts';
import { HttpError, UniqueViolationError } from '../lib/errors.ts';
import { User } from '../model/access/user.ts';
import { CompletedRequest } from '../model/completedRequest.ts';
import { readText } from '../utils/input.ts';
import { truncateJson } from '../utils/truncateJson.ts';
import { removeRequestUploads } from './fileService.ts';

/** The part of a response that is stored. */
interface StoredResponse {
  status?: number;
  message?: string;
  data?: unknown;
  refusal?: unknown;
}

/**
 * Idempotency: runs the changes of a request in a transaction, and only once per `request_id`. If the client lost the
 * response and repeats the request, it receives the stored one. A refused request is not stored and can be repeated. A
 * `tab_id` can be used only once, too, so that an open account is not charged again by a client that lost the
 * `request_id`.
 */
export async function runIdempotently<Told extends StoredResponse>(
  request: Request,
  store: () => Promise<Told>,
): Promise<Told> {
  const claimed = readClaim(request);
  const storeForExistingUser = () => requireExistingUser(request).then(store);
  if (!claimed) return db.transaction(storeForExistingUser);
  try {
    return await db.transaction(async () => {
      // Inserting the id first makes a concurrent repetition wait here until this transaction ends.
      const claim = await CompletedRequest.create(claimed).catch(rethrowAsTaken);
      const answer = await storeForExistingUser();
      if (answer.refusal) await claim.destroy();
      else await claim.save({ answer: storedAnswerOf(answer) });
      return answer;
    });
  } catch (error) {
    if (!(error instanceof TakenRequestIdError)) throw error;
  }
  const first = await findCompletedRequest(claimed);
  await removeRequestUploads(request);
  return (first.answer ?? { message: 'The request was carried out before' }) as Told;
}

/**
 * Locks the signed-in user against deletion until the transaction ends, and thereby the company, which is deleted with
 * its users. Otherwise, rows could be stored for a deleted company.
 */
async function requireExistingUser({ user }: Request) {
  if (!user) return;
  const { user_id } = user;
  if (await User.findOne({ where: { user_id }, columns: ['user_id'], lock: 'shared' })) return;
  throw new HttpError(401, 'Invalid token');
}

/** Response to store for repetitions, without long texts and lists, which clients can read again. */
const storedAnswerOf = ({ status, message, data }: StoredResponse) => ({
  status,
  message,
  data: truncateJson(data),
});

/**
 * Row that identifies the request. Undefined without a `request_id` or a signed-in user: such a request can be
 * repeated.
 */
function readClaim({ method, baseUrl: operation, path, user, body = {} }: Request) {
  const request_id = readText(body.request_id);
  if (!request_id || !user) return undefined;
  return {
    // Users without a company are refused by the work itself.
    company_id: user.company_id,
    request_id,
    tab_id: readText(body.tab_id) || null,
    operation,
    body_digest: digestOf([method, operation, path, body]),
  };
}

/** Fields left out of the digest, because short passwords and keys could be guessed from it. */
const SECRET_FIELD = /password|secret|token|pin$|key$|^setting_value$/i;

const digestOf = (sent: unknown) =>
  hash(
    'sha256',
    JSON.stringify(sent, (name, value) => (SECRET_FIELD.test(name) ? undefined : value)),
    'base64url',
  );

async function findCompletedRequest({ company_id, request_id, operation, body_digest }: Claim) {
  const first = await CompletedRequest.findOne({ where: { company_id, request_id } });
  if (!first) throw new HttpError(409, 'This account was charged before');
  if (first.operation === GIVEN_UP) throw new HttpError(409, 'The first try was not stored');
  // Longer digests come from earlier versions. They cannot be compared and are cleared later.
  const isComparable = first.body_digest.length === body_digest.length;
  if (isComparable ? first.body_digest === body_digest : first.operation === operation) return first;
  throw new HttpError(409, 'This request_id belongs to another request');
}

type Claim = NonNullable<ReturnType<typeof readClaim>>;

/** Operation of ids that were reserved after a lost request, so that the request can no longer be carried out. */
const GIVEN_UP = 'givenUp';

/**
 * Data of the stored response to a request whose response was lost, or null if the request was not carried out. Then
 * its id is reserved: a delayed request could otherwise still be stored after the client was told that it was not.
 */
export async function findStoredAnswer(company_id: number, request_id: string): Promise<unknown> {
  const own = { company_id, request_id };
  try {
    // Waits if the request is still running.
    await CompletedRequest.create({ ...own, operation: GIVEN_UP, body_digest: '' });
    return null;
  } catch (error) {
    if (!(error instanceof UniqueViolationError)) throw error;
  }
  const first = await CompletedRequest.findOne({ where: own });
  return first?.operation === GIVEN_UP ? null : ((first?.answer as { data?: unknown } | null)?.data ?? {});
}

class TakenRequestIdError extends Error {}

function rethrowAsTaken(error: unknown): never {
  throw error instanceof UniqueViolationError ? new TakenRequestIdError() : error;
}
