/*
 * Derives the client's record types from the results of the server functions, so a changed result
 * shows up as a type error here instead of at run time. The imports are type-only and bring no
 * server code into the client.
 */
import type {
  getFundBalances,
  listFundMovements,
} from '../../../server/services/cash/fundMovementReading.ts';
import type { listFunds } from '../../../server/services/cash/fundService.ts';
import type { listMovementCategories } from '../../../server/services/cash/movementCategoryService.ts';
import type {
  listTerminalsWithCycle,
  sanitizeOperationalCycleForUser,
} from '../../../server/services/cash/operationalCashAccessService.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';

export type { MovementType } from '../../../server/services/cash/movementCategoryService.ts';

/** `opening_base_amount` is null if the user may not see it. */
export type OperationalCycle = ResponseData<typeof sanitizeOperationalCycleForUser>;
/**
 * These functions return lists, so `[number]` takes the type of a single row.
 */
export type TerminalWithCycle = ResponseData<typeof listTerminalsWithCycle>[number];
export type Fund = ResponseData<typeof listFunds>[number];
export type MovementCategory = ResponseData<typeof listMovementCategories>[number];
export type FundBalance = ResponseData<typeof getFundBalances>[number];
export type FundMovement = ResponseData<typeof listFundMovements>[number];
