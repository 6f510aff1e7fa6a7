import { HttpError, UniqueViolationError } from '../../lib/errors.ts';
import type { AnyModel } from '../../lib/model/model.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { normalizeCode, readKey } from '../../utils/input.ts';
import { refuse } from '../refuse.ts';

// What funds and movement categories have in common: a code, and whether they are still in use.

/** The active one that a request names by its key, or else by its code. */
export async function requireActive<M extends AnyModel>(
  model: M,
  companyId: number,
  key: unknown,
  code: unknown,
  refusal: string,
): Promise<RecordOf<M>> {
  const active = { company_id: companyId, is_active: 1 };
  const named = key && (await model.findOne({ where: { ...active, [model.key]: readKey(key) ?? 0 } }));
  const found = named || (await model.findOne({ where: { ...active, code: normalizeCode(code) } }));
  if (found) return found;
  throw new HttpError(400, refusal);
}

/** Whoever says nothing else means an active one. */
export const readActivity = (value: unknown) => (value === false || value === 0 ? 0 : 1);

/** Tells the caller why a record cannot be stored; a code that exists already has a text of its own. */
export const refuseWith =
  (codeIsTaken: string) =>
  (error: unknown): never => {
    if (error instanceof UniqueViolationError) throw new HttpError(400, codeIsTaken);
    return refuse(error);
  };
