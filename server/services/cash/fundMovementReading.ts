import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import type { ModelRecord } from '../../lib/model/record.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { CashFund } from '../../model/cash/cashFund.ts';
import type { CashFundMovement } from '../../model/cash/cashFundMovement.ts';
import { readFlag, readKey, readNumber } from '../../utils/input.ts';
import { ensureOperationalCashDefaults } from './cashDefaults.ts';
import { readMovementType } from './movementCategoryService.ts';
import { findOperationalCycleById } from './operationalCycleReading.ts';
import { backfillOperationalSaleDistributionsForCycle } from './saleDistributionService.ts';

type RowOf<M> = Omit<RecordOf<M>, keyof ModelRecord>;

/** A movement in responses, with the names of related records. */
interface ServedMovement extends RowOf<typeof CashFundMovement> {
  fund_code: string;
  fund_name: string;
  category_code: string;
  category_name: string;
  /** Empty if the method was deleted in an earlier version. */
  payment_method_name: string;
  payment_method_type: string | null;
  supplier_name: string | null;
  created_by_username: string | null;
  created_by_name: string | null;
}

const movementsSql = `
  SELECT movements.*, funds.code AS fund_code, funds.name AS fund_name,
    categories.code AS category_code, categories.name AS category_name,
    COALESCE(methods.name, '') AS payment_method_name, methods.type AS payment_method_type,
    suppliers.name AS supplier_name, users.username AS created_by_username, users.full_name AS created_by_name
  FROM pos_cash_fund_movements AS movements
  JOIN pos_cash_funds AS funds ON funds.fund_id = movements.fund_id
  JOIN pos_cash_movement_categories AS categories ON categories.category_id = movements.category_id
  LEFT JOIN payment_methods AS methods ON methods.payment_method_id = movements.payment_method_id
  LEFT JOIN suppliers ON suppliers.supplier_id = movements.supplier_id
  LEFT JOIN users ON users.user_id = movements.created_by`;

export async function findMovement(companyId: number, movementId: number) {
  const sql = `${movementsSql} WHERE movements.company_id = :companyId AND movements.movement_id = :movementId`;
  const [movement] = await db.select<ServedMovement>(sql, { companyId, movementId });
  return movement;
}

const FILTER_KEYS = ['session_id', 'operational_cycle_id', 'terminal_id', 'fund_id'] as const;

/** Filters by key, as in the query of a request. */
type KeyFilters = { [Key in (typeof FILTER_KEYS)[number]]?: unknown };

/** Undefined stands for all funds. */
type FundCodes = readonly string[] | undefined;

/** SQL condition for a company's movements that match the filters. An invalid key matches none. */
function filterCondition(filters: KeyFilters) {
  const given = FILTER_KEYS.filter(key => (filters[key] ?? '') !== '');
  const scope = given.includes('session_id') ? inSessionSql : 'movements.company_id = :companyId';
  return {
    sql: [scope, ...given.map(key => `movements.${key} = :${key}`)].join(' AND '),
    values: Object.fromEntries(given.map(key => [key, readKey(filters[key]) ?? 0])),
  };
}

/** Reads the few movements of the session first. Otherwise, the database may search all movements of the company. */
const inSessionSql = `movements.movement_id IN (
  SELECT movement_id FROM pos_cash_fund_movements WHERE company_id = :companyId AND session_id = :session_id)`;

/** The latest movements, newest first. `manual` leaves out those that sales have booked. */
export async function listFundMovements(
  companyId: number,
  filters: KeyFilters & { movement_type?: unknown; manual?: unknown; limit?: unknown },
  codes?: FundCodes,
): Promise<ServedMovement[]> {
  await ensureOperationalCashDefaults(companyId);
  const { sql, values } = filterCondition(filters);
  const type = readMovementType(filters.movement_type);
  const funds = codes && (await findFundKeys(companyId, codes));
  // Sorts by key, which follows the time. Reading only keys, and `created_by`, which no index contains, keeps databases
  // from choosing a plan that sorts all movements.
  const newest = await db.selectArrays(
    `SELECT movements.movement_id, movements.created_by FROM pos_cash_fund_movements AS movements
     WHERE ${sql}${type ? ' AND movements.movement_type = :type' : ''}
       ${readFlag(filters.manual, false) ? 'AND movements.source_sale_id IS NULL' : ''}
       ${funds ? 'AND COALESCE(movements.fund_id, 0) IN (:funds)' : ''}
     ORDER BY movements.movement_id DESC LIMIT :limit`,
    { ...values, companyId, funds, type, limit: readLimit(filters.limit) },
  );
  const keys = newest.map(([key]) => key);
  const wanted = `${movementsSql} WHERE movements.movement_id IN (:keys) ORDER BY movements.movement_id DESC`;
  return db.select(wanted, { keys });
}

async function findFundKeys(company_id: number, codes: readonly string[]): Promise<number[]> {
  const funds = await CashFund.findAll({ where: { company_id, code: codes }, columns: ['fund_id'] });
  return funds.map(({ fund_id }) => fund_id);
}

function readLimit(value: unknown): number {
  const limit = value === '' ? 0 : (readNumber(value) ?? 50);
  return Math.min(Math.max(Math.trunc(limit), 1), 200);
}

type Fund = Pick<
  RecordOf<typeof CashFund>,
  'fund_id' | 'company_id' | 'code' | 'name' | 'description' | 'is_active'
>;

/** Income, expenses and balance of each fund. With a cycle, its missing sales are booked first. */
export async function getFundBalances(
  companyId: number,
  { session_id, operational_cycle_id, terminal_id }: KeyFilters,
  codes?: FundCodes,
) {
  await ensureOperationalCashDefaults(companyId);
  const cycle = await findOperationalCycleById(companyId, operational_cycle_id);
  if (cycle) await backfillOperationalSaleDistributionsForCycle(cycle);
  return sumFundMovements(companyId, { session_id, operational_cycle_id, terminal_id }, codes);
}

/** Income, expenses and balance of each fund, from the booked movements. */
export async function sumFundMovements(companyId: number, filters: KeyFilters, codes?: FundCodes) {
  const { sql, values } = filterCondition(filters);
  const rows = await db.select<Fund & { total_in: number; total_out: number }>(
    `SELECT funds.fund_id, funds.company_id, funds.code, funds.name, funds.description, funds.is_active,
       COALESCE(sums.total_in, 0) AS total_in, COALESCE(sums.total_out, 0) AS total_out
     FROM pos_cash_funds AS funds LEFT JOIN (
       SELECT fund_id, SUM(CASE movement_type WHEN 'IN' THEN amount ELSE 0 END) AS total_in,
         SUM(CASE movement_type WHEN 'IN' THEN 0 ELSE amount END) AS total_out
       FROM pos_cash_fund_movements AS movements WHERE ${sql} GROUP BY fund_id
     ) AS sums ON sums.fund_id = funds.fund_id
     WHERE funds.company_id = :companyId${codes ? ' AND funds.code IN (:codes)' : ''} ORDER BY funds.fund_id`,
    { ...values, companyId, codes },
  );
  return rows.map(({ total_in, total_out, ...fund }) => ({
    ...fund,
    total_in: roundMoney(total_in),
    total_out: roundMoney(total_out),
    balance: roundMoney(total_in - total_out),
  }));
}
