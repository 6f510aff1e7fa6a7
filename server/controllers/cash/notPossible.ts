import type { Failing } from '../../lib/errors.ts';

/** Log line and error message of a cash handler: "openSession error:" and "No fue posible abrir la caja". */
export const notPossible = (name: string, doing: string, statuses?: Failing['statuses']): Failing => ({
  log: `${name} error:`,
  message: `No fue posible ${doing}`,
  statuses,
});
