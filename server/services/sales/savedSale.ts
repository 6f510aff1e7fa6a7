import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { readKey } from '../../utils/input.ts';
import { currencyOf } from '../access/companyService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { lockCyclesOfSale } from '../cash/saleDistributionService.ts';
import { isKnownSale } from './isKnownSale.ts';
import type { SaleUpdate } from './readSaleUpdate.ts';
import { findReceivedPayments } from './receivedPayments.ts';

export type SavedSale = Awaited<ReturnType<typeof lockSale>>;

/**
 * Locks a saved sale and reads it as it is before a change, with its payments and the cash cycles and registers that
 * hold them or take more. Until the transaction ends, no other request changes the sale or closes these cycles and
 * registers. `record` is the object to change; `sale` keeps the old values.
 */
export async function lockSale(
  sale_id: number,
  { company_id }: RequestUser,
  { place = {}, seen = {} }: Partial<SaleUpdate> = {},
) {
  const record = await PosSale.findOne({
    where: { sale_id, company_id },
    include: {
      saleItems: { order: { item_id: 'asc' } },
      company: { columns: ['currency'] },
      location: { columns: ['name'] },
      terminal: { columns: ['terminal_name', 'location_id', 'deleted_at'] },
      client: { columns: ['name'] },
    },
    lock: true,
  });
  if (seen.known_sale && !isKnownSale(record, seen.known_sale)) {
    throw new HttpError(
      404,
      'El servidor ya no tiene esta venta. Lo que le agregaste sigue aquí, en una cuenta aparte.',
    );
  }
  if (!record) throw new HttpError(404, 'POS sale not found');
  const { terminal_id = record.terminal_id } = place;
  const keys = { sale_id, company_id, terminal_id: readKey(terminal_id) ?? 0 };
  return {
    record,
    sale: { ...record },
    cycles: await lockCyclesOfSale(keys),
    registers: await lockRegisters(keys),
    received: await findReceivedPayments([sale_id]),
    currency: currencyOf(record.company),
  };
}

type Keys<Name extends string> = Record<Name, number>;

/** A payment method of a register session. */
type Register = Keys<
  'session_id' | 'terminal_id' | 'session_method_id' | 'register_id' | 'payment_method_id'
> & { status: string };

/**
 * Locks the register sessions that hold money of the sale, and the open one of its terminal. The latest session is
 * last.
 */
async function lockRegisters(values: Keys<'sale_id' | 'company_id' | 'terminal_id'>): Promise<Register[]> {
  const wanted = await db.select<Keys<'session_id'>>(
    `SELECT session_id FROM pos_sale_payments WHERE sale_id = :sale_id AND session_id IS NOT NULL
     UNION
     SELECT session_id FROM pos_register_sessions
     WHERE terminal_id = :terminal_id AND company_id = :company_id AND status = 'OPEN'`,
    values,
  );
  const session_id = wanted.map(session => session.session_id);
  // Locks by primary key alone: MySQL locks all rows that it examines, which in a longer query can be those of all
  // companies.
  await RegisterSession.findAll({
    where: { session_id },
    columns: ['session_id'],
    order: { session_id: 'asc' },
    lock: true,
  });
  return db.select(
    `SELECT sessions.session_id, sessions.terminal_id, sessions.status,
       methods.session_method_id, methods.register_id, methods.payment_method_id
     FROM pos_register_sessions AS sessions
     JOIN pos_register_session_methods AS methods ON methods.session_id = sessions.session_id
     WHERE sessions.session_id IN (:session_id)
     ORDER BY sessions.opened_at, sessions.session_id, methods.session_method_id`,
    { session_id },
  );
}
