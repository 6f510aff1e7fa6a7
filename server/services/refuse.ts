import { HttpError, ModelValidationError, UniqueViolationError } from '../lib/errors.ts';

/** Tells the caller which values cannot be stored, and why. */
export function refuse(error: unknown): never {
  if (error instanceof ModelValidationError) throw new HttpError(400, `Validation failed: ${error.message}`);
  if (error instanceof UniqueViolationError) throw new HttpError(400, clashText(error));
  throw error;
}

/** The same for work that stores many values. */
export const refusing =
  <Given extends unknown[], Result>(work: (...given: Given) => Promise<Result>) =>
  (...given: Given): Promise<Result> =>
    work(...given).catch(refuse);

function clashText({ fields }: UniqueViolationError): string {
  const columns = fields.map(({ field }) => field).join(', ');
  const values = fields.map(({ field, value }) => `${field}: '${value}'`).join(', ');
  return `A record with this ${columns} already exists (${values})`;
}
