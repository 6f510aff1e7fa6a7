import { useState } from 'react';
import type { ProductChoice } from '../../catalog/catalog.ts';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { isOnCredit, isPartPaid } from '../bill/bill.ts';
import {
  type CartLine,
  fallsShort,
  hasFaultyPrice,
  isAlike,
  isMeasured,
  isUnclear,
  newLine,
  normalizeLineQuantity,
  shortageOf,
} from '../bill/cart.ts';
import { changeLine, putIn, takeOut } from '../bill/goods.ts';
import { emptyAccount } from '../bill/posTab.ts';
import { isShared } from '../bill/splitGuests.ts';
import type { Counter } from '../register/register.ts';
import { type Obstacle, obstacleOf } from './obstacles.ts';
import { useStock } from './useStock.ts';

/** In which form a product is sold, how much of a line it is, or which persons share it. */
export type CartQuestion =
  { dialog: 'presentations'; product: ProductChoice } | { dialog: 'volume' | 'split'; line: CartLine };

interface CartOptions {
  tabs: SaleTabs;
  counter: Counter;
  /** While it is sent, and until somebody knows what became of it. */
  isLocked: boolean;
  onOpen: (question: CartQuestion) => void;
}

export type Cart = ReturnType<typeof useCart>;

/** What is being bought, and how it changes. An obstacle is told and changes nothing. */
export function useCart({ tabs, counter, isLocked, onOpen }: CartOptions) {
  const { t } = useTexts();
  const [added, setAdded] = useState<CartLine>();
  const { active } = tabs;
  const { lines, isGone, goodsNow, isVerifying } = useStock(active.lines, counter);
  const mayDecrease = counter.may('cart.quantity.decrease');
  const measure = (line: CartLine) => onOpen({ dialog: 'volume', line });
  /** What cannot be sold was never paid: nobody is stuck with it. */
  const obstacleFor = (line: CartLine, values: Partial<CartLine>) =>
    obstacleOf(active, line, values, mayDecrease || line.unit_price === null || isGone(line));
  const refuse = (reason: Obstacle, line: CartLine) =>
    toastService.error(
      t(reason === 'quantityNeeds' ? 'sale.insufficientStock' : 'sale.keepsUnits'),
      t(`sale.${reason}`, { ...shortageOf(line), count: line.restored_quantity }),
    );

  /** Tells whether the line can be so. */
  const changeTo = (line: CartLine, values: Partial<CartLine>) => {
    const obstacle = obstacleFor(line, values);
    if (obstacle) refuse(obstacle, { ...line, ...values });
    else
      tabs.edit(tab => (values.quantity === 0 ? takeOut(tab, line.key) : changeLine(tab, line.key, values)));
    return !obstacle;
  };
  const problemOf = (line: CartLine) => {
    const { name: product } = line.product;
    if (line.typed_quantity) return t('sale.badQuantityNote', { product });
    if (hasFaultyPrice(line)) return t('sale.badPriceNote', { product });
    if (line.unit_price === null) return t('sale.noPriceNote', { product });
    if (isGone(line) && !line.restored_quantity) return t('sale.isGone', { product });
    if (!fallsShort(line)) return undefined;
    return `${t('sale.shortage', shortageOf(line))} ${mayDecrease ? '' : t('sale.askToRemove')}`;
  };
  const add = (line: CartLine) => {
    const known = lines.find(each => isAlike(each, line));
    if (known && isMeasured(known)) return measure(known);
    const next = known ? { ...known, quantity: known.quantity + 1 } : line;
    if (fallsShort(next)) {
      const reason = known ? 'sale.onlyLeft' : 'sale.presentationNeeds';
      return toastService.error(t('sale.insufficientStock'), t(reason, shortageOf(next)));
    }
    tabs.edit(tab => putIn(tab, line));
    setAdded({ ...next, key: line.key });
    // Nothing of it has been sold yet: whatever is measured first takes nothing away.
    if (!known && isMeasured(line)) measure({ ...line, quantity: 0 });
  };
  const mayClear = !isLocked && lines.length > 0 && !lines.some(line => obstacleFor(line, { quantity: 0 }));

  return {
    lines,
    /** What was put in last, under a new key each time: whoever sees nothing is told. */
    added,
    isLocked,
    goodsNow,
    isVerifying,
    mayDecrease,
    /** Names what keeps the account from being charged, and who can help. */
    problem: lines.map(problemOf).find(Boolean),
    /** Whoever lacks a right or goods sees it. What the order itself keeps is explained to whoever presses. */
    offers(line: CartLine, wanted: number) {
      const obstacle = obstacleFor(line, { quantity: normalizeLineQuantity(line, wanted) });
      return !isLocked && obstacle !== 'mayNotDecrease' && obstacle !== 'quantityNeeds';
    },
    /** A lower price gives back money that a saved sale has received. */
    mayPrice: (line: CartLine) =>
      !isLocked &&
      (line.restored_quantity === undefined || (mayDecrease && !isPartPaid(active.restoreMovement))),
    /** Whether a field shows a number that does not count. */
    isUnclear: lines.some(isUnclear),
    /** Whether persons pay for it in parts. */
    isShared: (line: CartLine) => isShared(active, line),
    /** What a saved sale has sold is paid. */
    mayShare: (line: CartLine) => !isOnCredit(active) && !line.restored_quantity,
    changeTo,
    measure,
    share: (line: CartLine) => onOpen({ dialog: 'split', line }),
    /** None while there is nothing that could be cleared. */
    clear: mayClear ? () => tabs.edit(tab => ({ ...tab, ...emptyAccount() })) : undefined,

    add,
    /** Puts in what is pressed. Of several forms somebody chooses one first. */
    pick(product: ProductChoice) {
      const [first, ...others] = product.presentations ?? [];
      if (others.length > 0) onOpen({ dialog: 'presentations', product });
      else add(newLine(product, first));
    },
    /** Tells whether the line gets the quantity. Without any it is taken out. */
    setQuantity: (line: CartLine, wanted: number) =>
      changeTo(line, { quantity: normalizeLineQuantity(line, wanted), typed_quantity: undefined }),
  };
}
