import { formatBusinessDateTimeForApi } from '../../utils/businessTime.ts';
import { sumOf } from '../cash/salePayments.ts';
import { debtOf } from './saleDebts.ts';
import type { getSaleById } from './saleReading.ts';
import type { Products } from './saleStock.ts';
import type { SavedSale } from './savedSale.ts';

type Sale = SavedSale['sale'] | Awaited<ReturnType<typeof getSaleById>>;
type Payment = { amount: number; name: string | null };

/** What the activity log says of a change: each thing that differs, as it was and as it is. */
export function describeChange(
  { sale, received, currency }: SavedSale,
  after: Awaited<ReturnType<typeof getSaleById>>,
  products: Products,
): Record<string, unknown> {
  const goodsOf = ({ saleItems }: Sale) =>
    saleItems.map(({ quantity, presentation_name, product_id, unit_price }) => {
      const names = [presentation_name, products.get(product_id)?.name ?? product_id];
      return `${quantity} ${names.filter(Boolean).join(' ')} (${unit_price})`;
    });
  const [sold, sells] = [goodsOf(sale), goodsOf(after)];
  const tell = (one: Sale, goods: string[], payments: readonly Payment[]) => ({
    status: one.status,
    goods: joined(goods),
    total: one.total_amount,
    place: joined([one.location?.name, one.terminal?.terminal_name]),
    debt: debtOf(one, sumOf(payments), currency),
    // Two clients may share a name.
    client: one.client && `${one.client.name} #${one.client_id}`,
    payment: joined([...new Set(payments.map(({ name }) => name))]),
    date: formatBusinessDateTimeForApi(one.sale_date),
  });
  const paid = after.payments.map(({ amount, paymentMethod: { name } }) => ({ amount, name }));
  const gone = sold.filter(text => !sells.includes(text));
  const come = sells.filter(text => !sold.includes(text));
  const is = Object.entries(tell(after, come, paid));
  const was = Object.entries(tell(sale, gone, received));
  const changed = was.flatMap(([word, before], index) => {
    const now = is[index]?.[1];
    return before === now ? [] : Object.entries({ [`old_${word}`]: before, [`new_${word}`]: now });
  });
  return Object.fromEntries(changed);
}

/** The log cuts what is too long for it, and half a description could not be read as JSON. */
const joined = (texts: readonly (string | null | undefined)[]) =>
  texts.filter(Boolean).join(', ').slice(0, 1000);
