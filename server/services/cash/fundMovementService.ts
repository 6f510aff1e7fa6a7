/*
 * Books a movement that a user enters by hand into a fund. The request is resolved step by step
 * into records of the company: the category comes first, because it supplies the default type and
 * limits both type and fund, then the payment method, place and supplier. The user's right is
 * checked once type, fund and terminals are known. Each step throws on bad input, so the movement
 * is inserted only after all have passed.
 */
import { roundMoney } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import type { CashFund } from '../../model/cash/cashFund.ts';
import { CashFundMovement } from '../../model/cash/cashFundMovement.ts';
import type { CashMovementCategory } from '../../model/cash/cashMovementCategory.ts';
import { OperationalCycle } from '../../model/cash/operationalCycle.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { Supplier } from '../../model/catalog/supplier.ts';
import { PaymentMethod } from '../../model/sales/paymentMethod.ts';
import { firstText, type JsonRecord, readKey, readNumber, trimmedText } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord, requireCompanyRecord } from '../companyRecords.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { ensureOperationalCashDefaults } from './cashDefaults.ts';
import { findMovement } from './fundMovementReading.ts';
import { resolveOperationalFund } from './fundService.ts';
import {
  type MovementType,
  readMovementType,
  resolveOperationalCategory,
} from './movementCategoryService.ts';
import { assertCanCreateMovement } from './operationalCashAccessService.ts';

type Category = RecordOf<typeof CashMovementCategory>;
type Fund = RecordOf<typeof CashFund>;

/** Creates a manual movement. */
export async function createFundMovement(form: JsonRecord, user: RequestUser) {
  const { company_id } = user;
  // Rounded before the check, so that a tiny amount which rounds to 0 is refused too. Amounts are
  // stored positive, and movement_type alone carries the direction.
  const amount = roundMoney(readNumber(form.amount) ?? 0);
  if (amount <= 0) throw new HttpError(400, 'El valor del movimiento debe ser mayor a cero');
  // Must come before the lookups below, since a company without movements yet may lack the default
  // categories and funds.
  await ensureOperationalCashDefaults(company_id);
  const category = await resolveOperationalCategory(company_id, form);
  const movement_type = requireType(form, category);
  const fund = await resolveOperationalFund(company_id, form, category);
  requireFundOfCategory(fund, category);
  const payment_method_id = await requirePaymentMethod(company_id, form.payment_method_id);
  const { place, terminals } = await requirePlace(company_id, form);
  const supplier_id = await findSupplier(company_id, form.supplier_id);
  // One refusal is enough to stop the movement, because the check throws before anything is
  // inserted.
  for (const terminal of terminals) await assertCanCreateMovement(user, terminal, movement_type, fund);
  const { movement_id } = await CashFundMovement.create({
    ...place,
    company_id,
    fund_id: fund.fund_id,
    category_id: category.category_id,
    payment_method_id,
    movement_type,
    amount,
    description: trimmedText(form.description) || null,
    supplier_id,
    third_party_name: firstText(form.third_party_name, form.third_party),
    third_party_document: trimmedText(form.third_party_document) || null,
    created_by: user.user_id,
  }).catch(rethrowAsHttpError);
  // Read again to return the names of the fund, category and other related records, which the
  // created row lacks.
  return findMovement(company_id, movement_id);
}

/**
 * Takes the type from the request, or else from the category. A category with a default type
 * accepts no other: 'rent' has OUT, so a request with IN is refused. 'adjustment' has none, so the
 * request must name a type and may choose either.
 */
function requireType(form: JsonRecord, category: Category): MovementType {
  const { name, default_movement_type } = category;
  const type = readMovementType(form.movement_type || form.type || default_movement_type);
  if (!type) throw new HttpError(400, 'Selecciona si el movimiento es entrada o salida');
  const only = readMovementType(default_movement_type);
  if (only && only !== type) {
    throw new HttpError(400, `La categoría ${name} solo permite ${only === 'IN' ? 'entradas' : 'salidas'}`);
  }
  return type;
}

/**
 * A category without a default fund accepts any fund. Otherwise the codes must match, so 'rent' is
 * refused in the inventory fund.
 */
function requireFundOfCategory(fund: Fund, { name, default_fund_code }: Category) {
  if (!default_fund_code || default_fund_code === fund.code) return;
  const only = default_fund_code === 'inventory' ? 'Fondo de Inventario' : 'Fondo de Utilidad';
  throw new HttpError(400, `La categoría ${name} solo permite movimientos en ${only}`);
}

async function requirePaymentMethod(companyId: number, key: unknown): Promise<number> {
  const method = await findCompanyRecord(PaymentMethod, key, companyId);
  // A method that is not found and one that is inactive get the same refusal.
  if (method?.is_active) return method.payment_method_id;
  throw new HttpError(400, 'Selecciona un método de pago activo de la compañía');
}

/**
 * Cycle, session and terminal of the movement. The terminal is that of the session, or else that of the cycle. If they
 * differ, the movement affects the balances of both, so the user needs the right at both.
 */
async function requirePlace(companyId: number, form: JsonRecord) {
  const cycle = form.operational_cycle_id
    ? await requireOpenCycle(companyId, form.operational_cycle_id)
    : undefined;
  const session = form.session_id ? await requireSession(companyId, form.session_id) : undefined;
  // A terminal_id in the request counts only if neither session nor cycle supplies a terminal.
  // With a session at terminal 2 and a cycle at terminal 5, the movement is stored at 2 and
  // terminals holds 2 and 5. If both are at 2, the set shrinks to one entry and the right is
  // checked once. Without any terminal it holds just null, so the check still runs.
  const terminal_id = (session ?? cycle)?.terminal_id ?? readKey(form.terminal_id) ?? null;
  return {
    place: {
      operational_cycle_id: cycle?.cycle_id ?? null,
      session_id: session?.session_id ?? null,
      terminal_id,
    },
    terminals: new Set([terminal_id, cycle?.terminal_id ?? terminal_id]),
  };
}

async function requireOpenCycle(companyId: number, key: unknown) {
  const cycle = await findCompanyRecord(OperationalCycle, key, companyId, { lock: true });
  if (!cycle) throw new HttpError(400, 'El ciclo administrativo no pertenece a la compañía');
  // Movements can be added only while the cycle is open, and a closed one gets its own message.
  if (cycle.status !== 'OPEN') throw new HttpError(400, 'El ciclo administrativo está cerrado');
  return cycle;
}

const requireSession = (companyId: number, key: unknown) =>
  requireCompanyRecord(RegisterSession, key, companyId, 'La sesión de caja no pertenece a la compañía');

/**
 * The supplier is optional, so an empty key gives null. A key that matches no supplier of the
 * company is refused instead of being dropped silently.
 */
async function findSupplier(companyId: number, key: unknown): Promise<number | null> {
  if (!key) return null;
  const supplier = await findCompanyRecord(Supplier, key, companyId);
  if (!supplier) throw new HttpError(404, 'El proveedor no pertenece a la compañía');
  return supplier.supplier_id;
}
