import { HttpError, UniqueViolationError } from '../../lib/errors.ts';
import type { AnyModel } from '../../lib/model/model.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { normalizeCode, readKey } from '../../utils/input.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';

// Shared by funds and movement categories, which both have a code and can be inactive.

/** Finds the active record by key, or else by code. */
export async function requireActiveRecord<M extends AnyModel>(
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

/** Active unless the request says otherwise. */
export const readIsActive = (value: unknown) => (value === false || value === 0 ? 0 : 1);

/** Error handler for `catch`: refuses a duplicate code with the given message, and other invalid values as usual. */
export const refuseDuplicateCode =
  (codeIsTaken: string) =>
  (error: unknown): never => {
    if (error instanceof UniqueViolationError) throw new HttpError(400, codeIsTaken);
    return rethrowAsHttpError(error);
  };
