import { type JsonRecord, readDecimal, readText } from '../../utils/input.ts';
import type { PaymentStatus, SaleStatus } from './posSaleService.ts';
import { readAmount } from './saleLines.ts';

/** Update of a saved sale as requested. Undefined members stay unchanged. */
export interface SaleUpdate extends Statuses {
  /**
   * Extent of the change, which decides whether a sale on credit still accepts it. New lines count as goods, even if
   * the place changes as well.
   */
  about: 'notes' | 'payment' | 'goods' | 'sale';
  place: Named<'location_id' | 'terminal_id' | 'client_id'>;
  amounts: Named<'discount' | 'tax' | 'total_amount', number>;
  money: PaymentInstruction;
  saleItems: readonly unknown[] | undefined;
  /** An empty text means now. */
  sale_date: string | undefined;
  notes: string | null | undefined;
  /** State of the sale that the cashier saw. The update is refused if it has changed since. */
  seen: Named<'paid_before', number> & Named<'known_sale' | 'known_client' | 'replaced_by'>;
}

/** How the amount due is paid, or the payments of a sale that stays partly on credit. */
export type PaymentInstruction =
  | { by: 'payments'; payments: readonly JsonRecord[] }
  /** One payment of the whole amount. The default method is that of the sale. */
  | { by: 'method'; payment_method_id?: unknown }
  /** Like `method` if an amount is due: the request contains the amounts of the sale, but no payments. */
  | { by: 'sum' }
  | { by: 'nothing' };

interface Statuses {
  status?: SaleStatus | undefined;
  payment_status?: PaymentStatus | undefined;
}

type Named<Name extends string, Value = unknown> = { [Member in Name]?: Value };

const AMOUNTS = ['discount', 'tax', 'total_amount'] as const;
const PLACE = ['location_id', 'terminal_id', 'client_id'] as const;

export function readSaleUpdate(body: JsonRecord, statuses: Statuses): SaleUpdate {
  const { saleItems, sale_date, notes, paid_before } = body;
  return {
    ...statuses,
    about: subjectOf(body, statuses),
    place: pickNamed(body, PLACE),
    amounts: pickNamed(body, AMOUNTS, readAmount),
    money: readMoney(body),
    saleItems: Array.isArray(saleItems) ? saleItems : undefined,
    sale_date: sale_date === undefined ? undefined : (readText(sale_date) ?? ''),
    notes: notes === undefined ? undefined : readText(notes) || null,
    seen: {
      ...(paid_before !== null && pickNamed(body, ['paid_before'], paid => readDecimal(paid) ?? Number.NaN)),
      ...pickNamed(body, ['known_sale', 'known_client', 'replaced_by']),
    },
  };
}

function subjectOf(body: JsonRecord, { status, payment_status }: Statuses): SaleUpdate['about'] {
  if (body.saleItems) return 'goods';
  if (isNamed(body, [...PLACE, ...AMOUNTS, 'sale_date', 'subtotal', 'saleItems'])) return 'sale';
  const isPaying = status || payment_status || isNamed(body, ['payments', 'payment_method_id']);
  return isPaying ? 'payment' : 'notes';
}

function readMoney(body: JsonRecord): PaymentInstruction {
  const { payments, payment_method_id } = body;
  const given = Array.isArray(payments) ? payments.filter(Boolean) : [];
  if (given.length > 0) return { by: 'payments', payments: given };
  if (Array.isArray(payments) || payment_method_id) return { by: 'method', payment_method_id };
  return { by: isNamed(body, AMOUNTS) ? 'sum' : 'nothing' };
}

const isNamed = (body: JsonRecord, names: readonly string[]) => names.some(name => body[name] !== undefined);

/** Picks the members that the request contains. */
function pickNamed<Name extends string, Value = unknown>(
  body: JsonRecord,
  names: readonly Name[],
  read = (value: unknown) => value as Value,
): Named<Name, Value> {
  const given = names.filter(name => body[name] !== undefined);
  return Object.fromEntries(given.map(name => [name, read(body[name])])) as Named<Name, Value>;
}
