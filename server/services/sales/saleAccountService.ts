import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { SaleAccount } from '../../model/cash/saleAccount.ts';
import { SalePayment } from '../../model/cash/salePayment.ts';
import { Location } from '../../model/catalog/location.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { PAGINATION } from '../../utils/constants.ts';
import { type JsonRecord, readKey, readText, trimmedText } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord, requireCompanyRecord } from '../companyRecords.ts';
import { findListPage } from '../listPage.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { placeOfSale, requireRightAt } from '../terminals/placeRights.ts';
import { isOnCredit } from './saleDebts.ts';

type Account = RecordOf<typeof SaleAccount>;

const readStatus = ({ status }: JsonRecord) => readText(status)?.toUpperCase() || undefined;

/** Columns that the form contains. Empty texts are ignored. */
const readColumns = (form: JsonRecord) => ({
  name: trimmedText(form.name) || trimmedText(form.account_name) || undefined,
  reference: trimmedText(form.reference) || trimmedText(form.account_reference) || undefined,
  notes: trimmedText(form.notes) || undefined,
  status: readStatus(form),
});

/** A page of the company's accounts, the newest first. */
export function listAccounts(
  company_id: number,
  { page, limit = PAGINATION.MAX_LIMIT, ...query }: JsonRecord,
) {
  const where = { company_id, terminal_id: readKey(query.terminal_id), status: readStatus(query) };
  return findListPage(SaleAccount, { page, limit, sortBy: 'opened_at' }, { where });
}

export async function createAccount(form: JsonRecord, { user_id, company_id }: RequestUser) {
  const { location_id, terminal_id } = form;
  if (location_id) await requireCompanyRecord(Location, location_id, company_id, 'Location not found');
  if (terminal_id) await requireCompanyRecord(PosTerminal, terminal_id, company_id, 'POS terminal not found');
  const { name = 'Cuenta', ...columns } = readColumns(form);
  return SaleAccount.create({
    ...columns,
    name,
    company_id,
    location_id: readKey(location_id) ?? 0,
    terminal_id: readKey(terminal_id) ?? null,
    created_by: user_id,
  }).catch(rethrowAsHttpError);
}

/** Updates an account of the company; undefined if there is none with this key. */
export async function updateAccount(id: unknown, form: JsonRecord, seller: RequestUser) {
  const account = await findCompanyRecord(SaleAccount, id, seller.company_id);
  // Only open accounts appear in the list of tables, so any other status has the effect of closing.
  if (account && (readStatus(form) ?? 'OPEN') !== 'OPEN') await requireMayClose(account, seller);
  return account && changeAccount(account, form, seller);
}

/**
 * Requires the right to remove goods, because closing a table removes all its unpaid goods. Refuses to close a table
 * that is partly paid.
 */
async function requireMayClose(account: Account, seller: RequestUser) {
  await requireRightAt(placeOfSale(account), 'cart.quantity.decrease', seller);
  const sales = await findSales(account);
  const payments = await SalePayment.count({ sale_id: sales.map(sale => sale.sale_id) });
  if (payments === 0 || !sales.some(isOnCredit)) return;
  throw new HttpError(400, 'Ya hay personas que pagaron su parte. Cobra el resto antes de cerrar la cuenta.');
}

/**
 * Closes the account of a paid sale. If other sales on it are unpaid, their goods are removed as well, which requires
 * the right to remove goods.
 */
export async function closePaidAccount(account: Account, seller: RequestUser) {
  if ((await findSales(account)).some(isOnCredit))
    await requireRightAt(placeOfSale(account), 'cart.quantity.decrease', seller);
  await changeAccount(account, { status: 'CLOSED' }, seller);
}

const findSales = ({ account_id }: Account) =>
  PosSale.findAll({
    where: { account_id, status: not('CANCELLED') },
    columns: ['sale_id', 'payment_status', 'status'],
  });

async function changeAccount(account: Account, form: JsonRecord, { user_id }: RequestUser) {
  const changes = readColumns(form);
  const now = formatBusinessDateTime();
  const closing = changes.status === 'CLOSED' && { closed_by: user_id, closed_at: account.closed_at ?? now };
  await account.save({ ...changes, ...closing, updated_at: now }).catch(rethrowAsHttpError);
  return account;
}

/** Account of a sale: an existing one of the company at the same place, a new one if the form names it, or none. */
export async function findOrCreateSaleAccount(form: JsonRecord, seller: RequestUser) {
  if (form.account_id) {
    const refusal = 'La cuenta no pertenece a la compañía';
    const account = await requireCompanyRecord(SaleAccount, form.account_id, seller.company_id, refusal);
    if (form.terminal_id && account.terminal_id !== readKey(form.terminal_id)) {
      throw new HttpError(400, 'La cuenta pertenece a otro punto de venta');
    }
    if (readKey(form.location_id) && account.location_id !== readKey(form.location_id)) {
      throw new HttpError(400, 'La cuenta pertenece a otra ubicación');
    }
    return account;
  }
  if (!form.account_name && !form.account_reference) return undefined;
  const { location_id, terminal_id, account_name, account_reference, account_notes, notes } = form;
  const name = account_name || 'Mesa / cuenta';
  const tab = { location_id, terminal_id, name, reference: account_reference, notes: account_notes || notes };
  return createAccount(tab, seller);
}
