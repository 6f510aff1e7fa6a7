import type { FailureResponse } from '../../lib/errors.ts';

/** Log line and error message of a cash handler: "openSession error:" and "No fue posible abrir la caja". */
export const cashFailureTexts = (
  name: string,
  doing: string,
  statuses?: FailureResponse['statuses'],
): FailureResponse => ({
  log: `${name} error:`,
  message: `No fue posible ${doing}`,
  statuses,
});
