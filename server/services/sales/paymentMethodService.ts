/*
 * Lists, reads, creates, updates and deletes the payment methods of one company. Update and delete
 * first pass through `lockUnused`, which locks the company's terminals, then the method, and only
 * then checks for open sessions. No transaction is opened here, so those locks protect a change
 * only if the caller runs it inside one.
 */
import { HttpError } from '../../lib/errors.ts';
import { WITH_COMPANY } from '../../model/access/company.ts';
import { PaymentMethod } from '../../model/sales/paymentMethod.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import type { JsonRecord } from '../../utils/input.ts';
import { findLocationKeys } from '../catalog/stockService.ts';
import { findCompanyRecord, requireFound } from '../companyRecords.ts';
import { deleteOrSoftDelete, notDeleted } from '../deletedRecords.ts';
import { findListPage } from '../listPage.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { assertPaymentMethodNotUsedByOpenSession } from '../terminals/openSessionGuard.ts';

/** A page of the company's payment methods. */
export function listPaymentMethods(company_id: number, query: JsonRecord) {
  // A missing parameter stays undefined instead of becoming false, which keeps "no filter" apart
  // from a request for inactive methods. Any text other than 'true' means inactive.
  const is_active = query.is_active === undefined ? undefined : query.is_active === 'true';
  return findListPage(PaymentMethod, query, {
    searched: ['name', 'type'],
    where: { company_id, is_active },
    include: WITH_COMPANY,
  });
}

/** Active payment methods for selection lists, or the inactive ones if the query asks for them. */
export function getPaymentMethodsForDropdown(companyId: number, is_active: unknown = 'true') {
  // The comparison is with the text 'true', as it comes from a query string; a boolean true would
  // select the inactive methods. The key as second sort column keeps methods of the same name in a
  // stable order.
  return PaymentMethod.findAll({
    where: { company_id: companyId, is_active: is_active === 'true', ...notDeleted(PaymentMethod) },
    columns: ['payment_method_id', 'name', 'type', 'is_active'],
    order: { name: 'asc', payment_method_id: 'asc' },
  });
}

export async function getPaymentMethod(companyId: number, id: unknown) {
  const method = await findCompanyRecord(PaymentMethod, id, companyId, { include: WITH_COMPANY });
  return requireFound(method, 'Payment method not found');
}

export function createPaymentMethod(companyId: number, { name, type, is_active }: JsonRecord) {
  if (!name || !type) throw new HttpError(400, 'Company ID, name, and type are required');
  // `??` replaces only null and undefined, so an explicit false creates an inactive method.
  const values = { company_id: companyId, name, type, is_active: is_active ?? true };
  return PaymentMethod.create(values as Parameters<typeof PaymentMethod.create>[0]).catch(rethrowAsHttpError);
}

export async function updatePaymentMethod(
  companyId: number,
  id: unknown,
  { name, type, is_active }: JsonRecord,
) {
  const record = await lockUnused(id, companyId, 'modificar este método de pago');
  // Unlike on creation, a missing `is_active` gets no default: it stays undefined here, as do a
  // missing name or type.
  const changes = { name, type, is_active };
  await record.save(changes as object).catch(rethrowAsHttpError);
  return { record, changes };
}

export async function deletePaymentMethod(companyId: number, id: unknown) {
  const method = await lockUnused(id, companyId, 'eliminar este método de pago');
  // The returned record was read before the deletion, so the caller still has the values of the
  // method.
  await deleteOrSoftDelete(PaymentMethod, method.payment_method_id, companyId);
  return method;
}

/**
 * Locks all terminals, so that no register opens while a payment method changes, and refuses a method that an open
 * register uses.
 */
async function lockUnused(id: unknown, companyId: number, action: string) {
  // The rows are discarded, since the query serves only to take the locks. The ascending order
  // makes concurrent calls lock the terminals in the same sequence, so that they wait for each
  // other instead of deadlocking.
  await PosTerminal.findAll({
    where: { location_id: await findLocationKeys(companyId) },
    columns: ['terminal_id'],
    order: { terminal_id: 'asc' },
    lock: true,
  });
  const method = await findCompanyRecord(PaymentMethod, id, companyId, { lock: true });
  if (!method) throw new HttpError(404, 'Payment method not found');
  // Must follow the locks: the answer of an earlier check could be outdated by the time the method
  // is changed.
  await assertPaymentMethodNotUsedByOpenSession(method.payment_method_id, companyId, action);
  return method;
}
