import { useMemo } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { type RequestError, request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { isOnCredit, isPartPaid } from '../bill/bill.ts';
import {
  amountsOf,
  type CartLine,
  fallsShort,
  isAlike,
  isMeasured,
  isServiceLine,
  normalizeLineQuantity,
  shortageOf,
} from '../bill/cart.ts';
import { changeLine, putIn, takeOut } from '../bill/changes.ts';
import { emptyAccount, type PosTab } from '../bill/posTab.ts';
import { guestsPaid, isShared } from '../bill/splitGuests.ts';
import { useShelf } from '../picker/shelf.ts';
import type { Counter } from '../register/register.ts';

interface CartOptions {
  tabs: SaleTabs;
  counter: Counter;
  /** While it is sent, and until somebody knows what became of it. */
  isLocked: boolean;
  /** Lets the user measure out how much of a line is sold. */
  onMeasure: (line: CartLine) => void;
}

export type Cart = ReturnType<typeof useCart>;

/** What is being bought, and the rules by which it changes. A refusal says why and changes nothing. */
export function useCart({ tabs, counter, isLocked, onMeasure }: CartOptions) {
  const { t } = useTexts();
  const { active } = tabs;
  const mayDecrease = counter.may('cart.quantity.decrease');
  const shelf = useShelf(counter.locationId);
  const onShelf = useMemo(
    () => new Map(shelf.data?.map(each => [each.product_id, each.available_quantity])),
    [shelf.data],
  );
  /** Whether the shelf does not tell of it any more: it has gone from the catalog, or is sold out. */
  const isMissing = (line: CartLine) => shelf.data !== undefined && !onShelf.has(line.product_id);
  /** What lies on the shelf now: an account may stay open over night, and other tills sell. */
  const withStock = (line: CartLine): CartLine => {
    if (!shelf.data || isServiceLine(line)) return line;
    return { ...line, available_quantity: isMissing(line) ? 0 : onShelf.get(line.product_id) };
  };
  const lines = active.lines.map(withStock);
  const change = (next: (tab: PosTab) => PosTab) => tabs.edit(active.id, next);

  const refuse = (reason: 'onlyLeft' | 'presentationNeeds' | 'quantityNeeds', line: CartLine) =>
    toastService.error(t('sale.insufficientStock'), t(`sale.${reason}`, shortageOf(line)));
  const keep = (reason: 'mayNotDecrease' | 'keepsLine' | 'guestsHavePaid') =>
    toastService.error(t('sale.keepsUnits'), t(`sale.${reason}`));

  /** Persons who have paid a part of a line can only pay for what it costs. */
  const isPaidFor = (line: CartLine) => isShared(active, line) && amountsOf(line).total < guestsPaid(active);
  /** True when the line can be so. */
  const changeTo = (line: CartLine, values: Partial<CartLine>) => {
    if (isPaidFor({ ...line, ...values })) return keep('guestsHavePaid');
    change(tab => changeLine(tab, line.key, values));
    return true;
  };
  const problemOf = () => {
    const short = lines.find(fallsShort);
    if (short) return `${t('sale.shortage', shortageOf(short))} ${mayDecrease ? '' : t('sale.askToRemove')}`;
    // A service always lies on the shelf.
    const gone = lines.find(line => isServiceLine(line) && !line.restored_quantity && isMissing(line));
    return gone && t('sale.isGone', shortageOf(gone));
  };
  const remove = async (line: CartLine) => {
    if (line.restored_quantity) return keep('keepsLine');
    if (isPaidFor({ ...line, quantity: 0 })) return keep('guestsHavePaid');
    // Whoever may take nothing out is still not stuck with what has gone from the catalog.
    if (!mayDecrease && (await isInCatalog(line))) return keep('mayNotDecrease');
    change(tab => takeOut(tab, line.key));
  };

  /** What a saved sale has sold and what persons have paid cannot be thrown away. */
  const mayClear =
    mayDecrease &&
    !isLocked &&
    lines.length > 0 &&
    !lines.some(line => line.restored_quantity) &&
    guestsPaid(active) === 0;

  return {
    lines,
    isLocked,
    /** Until the shelf is known, nobody can say whether there is enough. */
    isVerifying:
      shelf.isFetching && lines.some(line => !isServiceLine(line) && line.available_quantity === undefined),
    /** Names what keeps the account from being charged, and who can help. */
    problem: problemOf(),
    /** A line that was sold before says why nothing can be taken out. */
    mayRemove: (line: CartLine) =>
      !isLocked && (mayDecrease || line.restored_quantity !== undefined || isMissing(line)),
    /** A lower price gives back money that a saved sale has received. */
    mayPrice: (line: CartLine) =>
      !isLocked &&
      (line.restored_quantity === undefined || (mayDecrease && !isPartPaid(active.restoreMovement))),
    /** Whether persons pay for it in parts. */
    isShared: (line: CartLine) => isShared(active, line),
    /** What a saved sale has sold is paid. */
    mayShare: (line: CartLine) => !isOnCredit(active) && !line.restored_quantity,
    changeTo,
    remove,
    measure: onMeasure,
    /** None while there is nothing that could be cleared. */
    clear: mayClear ? () => change(tab => ({ ...tab, ...emptyAccount() })) : undefined,

    add(line: CartLine) {
      if (line.available_quantity !== undefined && line.available_quantity <= 0)
        return toastService.error(t('sale.outOfStock'), t('sale.outOfStockNote'));
      const known = lines.find(each => isAlike(each, line));
      if (known && isMeasured(known)) return onMeasure(known);
      // The shelf may have been filled since the product was first picked.
      const next = known
        ? { ...known, quantity: known.quantity + 1, available_quantity: line.available_quantity }
        : line;
      if (fallsShort(next)) return refuse(known ? 'onlyLeft' : 'presentationNeeds', next);
      change(tab => putIn(tab, line));
      // Nothing of it has been sold yet: whatever is measured first takes nothing away.
      if (!known && isMeasured(line)) onMeasure({ ...line, quantity: 0 });
    },

    /** True when the line gets the quantity. */
    setQuantity(line: CartLine, wanted: number) {
      const quantity = normalizeLineQuantity(line, wanted);
      const next = { ...line, quantity };
      const least = line.restored_quantity ?? 0;
      if (quantity < least)
        return toastService.error(t('sale.keepsUnits'), t('sale.keepsMinimum', { count: least }));
      if (quantity < line.quantity && !mayDecrease) return keep('mayNotDecrease');
      if (quantity <= 0) return remove(line);
      // Other tills may have sold more than the line leaves: one less is a step towards what there is.
      if (quantity > line.quantity && fallsShort(next)) return refuse('quantityNeeds', next);
      return changeTo(line, { quantity });
    },
  };
}

const isInCatalog = ({ product_id }: CartLine) =>
  request(`/products/${product_id}`).catch((error: RequestError) => error.status !== 404);
