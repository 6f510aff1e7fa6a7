import { formatBusinessDateTimeForApi } from '../../utils/businessTime.ts';
import { sumOf } from '../cash/salePayments.ts';
import { debtOf } from './saleDebts.ts';
import type { getSaleById } from './saleReading.ts';
import type { Products } from './saleStock.ts';
import type { SavedSale } from './savedSale.ts';

type Sale = SavedSale['sale'] | Awaited<ReturnType<typeof getSaleById>>;
type Payment = { amount: number; name: string | null };

/** Describes a change for the activity log: the old and the new value of everything that differs. */
export function describeSaleChange(
  { sale, received, currency }: SavedSale,
  after: Awaited<ReturnType<typeof getSaleById>>,
  products: Products,
): Record<string, unknown> {
  const goodsOf = ({ saleItems }: Sale) =>
    saleItems.map(({ quantity, presentation_name, product_id, unit_price }) => {
      const names = [presentation_name, products.get(product_id)?.name ?? product_id];
      return `${quantity} ${names.filter(Boolean).join(' ')} (${unit_price})`;
    });
  const [goodsBefore, goodsAfter] = [goodsOf(sale), goodsOf(after)];
  const describe = (one: Sale, goods: string[], payments: readonly Payment[]) => ({
    status: one.status,
    goods: joinTexts(goods),
    total: one.total_amount,
    place: joinTexts([one.location?.name, one.terminal?.terminal_name]),
    debt: debtOf(one, sumOf(payments), currency),
    // The key distinguishes clients with the same name.
    client: one.client && `${one.client.name} #${one.client_id}`,
    payment: joinTexts([...new Set(payments.map(({ name }) => name))]),
    date: formatBusinessDateTimeForApi(one.sale_date),
  });
  const paid = after.payments.map(({ amount, paymentMethod: { name } }) => ({ amount, name }));
  const removed = goodsBefore.filter(text => !goodsAfter.includes(text));
  const added = goodsAfter.filter(text => !goodsBefore.includes(text));
  const is = Object.entries(describe(after, added, paid));
  const was = Object.entries(describe(sale, removed, received));
  const changed = was.flatMap(([word, before], index) => {
    const now = is[index]?.[1];
    return before === now ? [] : Object.entries({ [`old_${word}`]: before, [`new_${word}`]: now });
  });
  return Object.fromEntries(changed);
}

/** Joins texts and limits their length. The log cuts long entries, and a cut entry would no longer be valid JSON. */
const joinTexts = (texts: readonly (string | null | undefined)[]) =>
  texts.filter(Boolean).join(', ').slice(0, 1000);
