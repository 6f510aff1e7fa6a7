import { HttpError, ModelValidationError, UniqueViolationError } from '../lib/errors.ts';

/** Error handler for `catch`: turns invalid and duplicate values into a response with status 400 that names them. */
export function rethrowAsHttpError(error: unknown): never {
  if (error instanceof ModelValidationError) throw new HttpError(400, `Validation failed: ${error.message}`);
  if (error instanceof UniqueViolationError) throw new HttpError(400, duplicateText(error));
  throw error;
}

/** Wraps a function with `rethrowAsHttpError`. */
export const withHttpErrors =
  <Given extends unknown[], Result>(work: (...given: Given) => Promise<Result>) =>
  (...given: Given): Promise<Result> =>
    work(...given).catch(rethrowAsHttpError);

function duplicateText({ fields }: UniqueViolationError): string {
  const columns = fields.map(({ field }) => field).join(', ');
  const values = fields.map(({ field, value }) => `${field}: '${value}'`).join(', ');
  return `A record with this ${columns} already exists (${values})`;
}
