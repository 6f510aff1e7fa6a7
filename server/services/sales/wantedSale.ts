import { type JsonRecord, readDecimal, readText } from '../../utils/input.ts';
import type { PaymentStatus, SaleStatus } from './posSaleService.ts';
import { readAmount } from './saleLines.ts';

/** What somebody wants a saved sale to be. Whatever has no value stays as it is. */
export interface WantedSale extends Statuses {
  /** How far the change goes: the first ones leave alone what the others are about. */
  about: 'notes' | 'payment' | 'goods' | 'sale';
  place: Named<'location_id' | 'terminal_id' | 'client_id'>;
  amounts: Named<'discount' | 'tax' | 'total_amount', number>;
  money: WantedMoney;
  saleItems: readonly unknown[] | undefined;
  /** An empty one is that of today. */
  sale_date: string | undefined;
  notes: string | null | undefined;
  /** What the sale was when somebody decided this. It is refused if that has changed. */
  seen: Named<'paid_before', number> & Named<'known_sale'>;
}

/** How all that is due is paid, or what was paid of a sale whose rest is lent. */
export type WantedMoney =
  | { by: 'payments'; payments: readonly JsonRecord[] }
  /** At once. If no method is named, it is that of the sale. */
  | { by: 'method'; payment_method_id?: unknown }
  /** The same where something is due, because the request names the sum of the sale. */
  | { by: 'sum' }
  | { by: 'nothing' };

interface Statuses {
  status?: SaleStatus | undefined;
  payment_status?: PaymentStatus | undefined;
}

type Named<Name extends string, Value = unknown> = { [Member in Name]?: Value };

const AMOUNTS = ['discount', 'tax', 'total_amount'] as const;
const PLACE = ['location_id', 'terminal_id', 'client_id'] as const;

export function readWantedSale(body: JsonRecord, statuses: Statuses): WantedSale {
  const { saleItems, sale_date, notes, paid_before } = body;
  return {
    ...statuses,
    about: subjectOf(body, statuses),
    place: named(body, PLACE),
    amounts: named(body, AMOUNTS, readAmount),
    money: readMoney(body),
    saleItems: Array.isArray(saleItems) ? saleItems : undefined,
    sale_date: sale_date === undefined ? undefined : (readText(sale_date) ?? ''),
    notes: notes === undefined ? undefined : readText(notes) || null,
    seen: {
      ...(paid_before !== null && named(body, ['paid_before'], paid => readDecimal(paid) ?? Number.NaN)),
      ...named(body, ['known_sale']),
    },
  };
}

function subjectOf(body: JsonRecord, { status, payment_status }: Statuses): WantedSale['about'] {
  if (body.saleItems) return 'goods';
  if (isNamed(body, [...PLACE, ...AMOUNTS, 'sale_date', 'subtotal', 'saleItems'])) return 'sale';
  const isPaying = status || payment_status || isNamed(body, ['payments', 'payment_method_id']);
  return isPaying ? 'payment' : 'notes';
}

function readMoney(body: JsonRecord): WantedMoney {
  const { payments, payment_method_id } = body;
  const given = Array.isArray(payments) ? payments.filter(Boolean) : [];
  if (given.length > 0) return { by: 'payments', payments: given };
  if (Array.isArray(payments) || payment_method_id) return { by: 'method', payment_method_id };
  return { by: isNamed(body, AMOUNTS) ? 'sum' : 'nothing' };
}

const isNamed = (body: JsonRecord, names: readonly string[]) => names.some(name => body[name] !== undefined);

/** Those of the members that the request names. */
function named<Name extends string, Value = unknown>(
  body: JsonRecord,
  names: readonly Name[],
  read = (value: unknown) => value as Value,
): Named<Name, Value> {
  const given = names.filter(name => body[name] !== undefined);
  return Object.fromEntries(given.map(name => [name, read(body[name])])) as Named<Name, Value>;
}
