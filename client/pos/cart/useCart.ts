import { useMemo } from 'react';
import { roundMoney } from '../../../server/utils/amounts.ts';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import {
  type CartLine,
  fallsShort,
  isAlike,
  isMeasured,
  isServiceLine,
  lineInventoryUnits,
  lineStockLimit,
  normalizeLineQuantity,
} from '../bill/cart.ts';
import { emptyAccount, isFixed, type PosTab } from '../bill/posTab.ts';
import { hasGuestPayments, isShared, resetSplit } from '../bill/splitGuests.ts';
import { useShelf } from '../picker/shelf.ts';

interface CartOptions {
  tabs: SaleTabs;
  locationId: number | null | undefined;
  mayDecrease: boolean;
  /** Lets the user measure out how much of a line is sold. */
  onMeasure: (line: CartLine) => void;
}

export type Cart = ReturnType<typeof useCart>;

const isSame = (line: CartLine) => (each: CartLine) => each.key === line.key;

/** What is being bought, and the rules by which it changes. A refusal says why and changes nothing. */
export function useCart({ tabs, locationId, mayDecrease, onMeasure }: CartOptions) {
  const { t } = useTexts();
  const shelf = useShelf(locationId);
  const onShelf = useMemo(
    () => new Map(shelf.data?.map(each => [each.product_id, each.available_quantity])),
    [shelf.data],
  );
  /**
   * What lies on the shelf now: an account may stay open over night, and other tills sell. The shelf tells only of what
   * is there, so a product that is missing on it is sold out.
   */
  const stockOf = (line: CartLine) => {
    if (!shelf.data || isServiceLine(line)) return line.available_quantity;
    return onShelf.has(line.product_id) ? onShelf.get(line.product_id) : 0;
  };
  const linesOf = ({ cartItems }: PosTab): CartLine[] =>
    cartItems.map(line => ({ ...line, available_quantity: stockOf(line) }));
  const lines = linesOf(tabs.active);
  const readLines = () => linesOf(tabs.readActive());
  /** A press may come late, when its product had to be asked for. */
  const change = (values: Partial<PosTab>) =>
    !isFixed(tabs.readActive()) && tabs.update(tabs.active.id, values);
  const replace = (next: CartLine) =>
    change({ cartItems: readLines().map(each => (isSame(next)(each) ? next : each)) });

  const refuse = (reason: 'onlyLeft' | 'presentationNeeds' | 'quantityNeeds', line: CartLine) =>
    toastService.error(
      t('sale.insufficientStock'),
      t(`sale.${reason}`, {
        needed: roundMoney(lineInventoryUnits(line)),
        limit: roundMoney(lineStockLimit(line) ?? 0),
      }),
    );

  const remove = (line: CartLine) => {
    const tab = tabs.readActive();
    const isSplit = isShared(tab, line);
    if (line.restored_quantity) return toastService.error(t('sale.keepsUnits'), t('sale.keepsLine'));
    if (isSplit && hasGuestPayments(tab))
      return toastService.error(t('sale.keepsUnits'), t('sale.guestsHavePaid'));
    change({ cartItems: readLines().filter(each => !isSame(line)(each)), ...(isSplit && resetSplit()) });
  };

  return {
    lines,
    /** Until the shelf is known, nobody can say whether there is enough. */
    isVerifying:
      shelf.isFetching && lines.some(line => !isServiceLine(line) && line.available_quantity === undefined),
    /** What a saved sale has sold and what persons have paid cannot be thrown away. */
    mayClear:
      lines.length > 0 && !lines.some(line => line.restored_quantity) && !hasGuestPayments(tabs.active),
    replace,
    remove,

    add(line: CartLine) {
      if (line.available_quantity !== undefined && line.available_quantity <= 0)
        return toastService.error(t('sale.outOfStock'), t('sale.outOfStockNote'));
      const known = readLines().find(each => isAlike(each, line));
      if (known && isMeasured(known)) return onMeasure(known);
      // The shelf may have been filled since the product was first picked.
      const next = known
        ? { ...known, quantity: known.quantity + 1, available_quantity: line.available_quantity }
        : line;
      if (fallsShort(next)) return refuse(known ? 'onlyLeft' : 'presentationNeeds', next);
      if (known) return replace(next);
      change({ cartItems: [...readLines(), line] });
      // Nothing of it has been sold yet: whatever is measured first takes nothing away.
      if (isMeasured(line)) onMeasure({ ...line, quantity: 0 });
    },

    /** True when the line has the quantity now. */
    setQuantity(line: CartLine, wanted: number) {
      const quantity = normalizeLineQuantity(line, wanted);
      const next = { ...line, quantity };
      const least = line.restored_quantity ?? 0;
      if (quantity < least)
        return toastService.error(t('sale.keepsUnits'), t('sale.keepsMinimum', { count: least }));
      if (quantity < line.quantity && !mayDecrease)
        return toastService.error(t('sale.keepsUnits'), t('sale.mayNotDecrease'));
      if (quantity <= 0) return remove(line);
      // Other tills may have sold more than the line leaves: one less is a step towards what there is.
      if (quantity > line.quantity && fallsShort(next)) return refuse('quantityNeeds', next);
      return replace(next);
    },

    clear: () => change(emptyAccount()),
  };
}
