import type { Failing } from '../../lib/errors.ts';

/** A failure in the words of the register: "openSession error:" in the log, and "No fue posible abrir la caja". */
export const notPossible = (name: string, doing: string, statuses?: Failing['statuses']): Failing => ({
  log: `${name} error:`,
  message: `No fue posible ${doing}`,
  statuses,
});
