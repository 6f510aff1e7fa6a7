import { useState } from 'react';
import type { ProductChoice } from '../../catalog/catalogTypes.ts';
import { toastService } from '../../shell/notifications.ts';
import type { TextKey } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { isOnCredit, isPartPaid } from '../bill/bill.ts';
import {
  type CartLine,
  exceedsStock,
  hasInvalidInput,
  hasInvalidPrice,
  isMeasured,
  isSameProductAndPrice,
  nameOf,
  newLine,
  normalizeLineQuantity,
  shortageOf,
  shortLineOf,
  withStockLeft,
} from '../bill/cart.ts';
import { addLine, changeLine, removeLine } from '../bill/lineChanges.ts';
import { emptyAccount } from '../bill/posTab.ts';
import { isShared } from '../bill/splitGuests.ts';
import type { TerminalState } from '../register/useTerminalState.ts';
import { type RefusalReason, refusalReasonOf } from './refusalReasons.ts';
import { useStock } from './useStock.ts';

/** Dialog that the order needs: to choose a presentation, to measure a quantity, or to split a line among guests. */
export type CartDialog =
  | { dialog: 'presentations'; product: ProductChoice; code: string }
  | { dialog: 'split'; line: CartLine }
  /** `isAdded`: the measured quantity is added to that of the line, instead of replacing it. */
  | { dialog: 'volume'; line: CartLine; isAdded: boolean };

const REFUSAL_TITLES: Partial<Record<RefusalReason, TextKey>> = {
  quantityNeeds: 'sale.insufficientStock',
  breaksStep: 'sale.quantity',
};

interface CartOptions {
  tabs: SaleTabs;
  terminalState: TerminalState;
  /** True while the account is being charged, and until the result is known. */
  isLocked: boolean;
  onOpen: (question: CartDialog) => void;
}

export type Cart = ReturnType<typeof useCart>;

/** Lines of the selected account and the functions that change them. A refused change shows a notification instead. */
export function useCart({ tabs, terminalState, isLocked, onOpen }: CartOptions) {
  const { t } = useTexts();
  const { active } = tabs;
  const [counted, setCounted] = useState<{ line: CartLine; accountId: string }>();
  /** Line to which a product was added last. A new object each time. */
  const [picked, setPicked] = useState<{ key: string; accountId: string }>();
  if (picked && picked.accountId !== active.id) setPicked(undefined);
  const showPicked = ({ key }: CartLine) => setPicked({ key, accountId: active.id });
  const announce = (line: CartLine) => setCounted({ line, accountId: active.id });
  const stock = useStock(active.lines, terminalState);
  const { lines, isGone, changedCatalogEntry, currentPriceOf, isVerifying } = stock;
  const mayDecrease = terminalState.may('cart.quantity.decrease');
  const measure = (line: CartLine, isAdded = false) => onOpen({ dialog: 'volume', line, isAdded });
  /** Removing a line that cannot be sold needs no permission: it was never paid, and would block the order. */
  const refusalOf = (line: CartLine, values: Partial<CartLine>) =>
    refusalReasonOf(active, line, values, mayDecrease || line.unit_price === null || isGone(line));
  const refuse = (reason: RefusalReason, line: CartLine) =>
    toastService.error(
      t(REFUSAL_TITLES[reason] ?? 'sale.keepsUnits'),
      t(`sale.${reason}`, {
        ...shortageOf(line),
        count: line.restored_quantity,
        step: line.presentation?.quantity_step ?? 1,
      }),
    );

  /** Changes a line. Returns false if the change was refused. */
  const applyChange = (line: CartLine, values: Partial<CartLine>) => {
    const refusal = refusalOf(line, values);
    if (refusal) {
      refuse(refusal, { ...line, ...values });
      return false;
    }
    tabs.edit(tab => (values.quantity === 0 ? removeLine(tab, line.key) : changeLine(tab, line.key, values)));
    if (values.quantity !== undefined) announce({ ...line, ...values });
    return true;
  };
  const problemOf = (line: CartLine) => {
    const { name: product } = line.product;
    const short = shortLineOf(line);
    if (short) return t('sale.shortage', shortageOf(short));
    if (line.typed_quantity) return t('sale.badQuantityNote', { product });
    if (hasInvalidPrice(line)) return t('sale.badPriceNote', { product });
    if (line.unit_price === null) return t('sale.noPriceNote', { product });
    if (isGone(line) && !line.restored_quantity) return t('sale.isGone', { product: nameOf(line) });
    if (!exceedsStock(line)) return undefined;
    return `${t('sale.shortage', shortageOf(line))} ${mayDecrease ? '' : t('sale.askToRemove')}`;
  };
  /** False disables the button, for lack of permission or stock. Other refusals are explained when it is pressed. */
  const offersQuantity = (line: CartLine, wanted: number) => {
    const refusal = refusalOf(line, { quantity: normalizeLineQuantity(line, wanted) });
    return !isLocked && refusal !== 'mayNotDecrease' && refusal !== 'quantityNeeds';
  };
  const add = (line: CartLine) => {
    const known = lines.find(each => isSameProductAndPrice(each, line));
    if (known && isMeasured(known)) {
      showPicked(known);
      return measure(known, true);
    }
    const shown = known && (shortLineOf(known) ?? known);
    const next = shown ? { ...shown, quantity: shown.quantity + line.quantity } : withStockLeft(line, lines);
    if (exceedsStock(next)) {
      const reason = known ? 'sale.onlyLeft' : 'sale.presentationNeeds';
      return toastService.error(t('sale.insufficientStock'), t(reason, shortageOf(next)));
    }
    tabs.edit(tab => addLine(tab, line));
    showPicked(next);
    announce({ ...next, key: line.key });
    // Measured from 0, so that a first quantity below 1 does not count as a reduction.
    if (!known && isMeasured(line)) measure({ ...line, quantity: 0 }, true);
  };
  /** Empties the account, but for the saved sale. Undefined if a line cannot be reduced to this quantity. */
  const clearTo = (quantityOf: (line: CartLine) => number) =>
    isLocked || lines.length === 0 || lines.some(line => refusalOf(line, { quantity: quantityOf(line) }))
      ? undefined
      : () => tabs.edit(tab => ({ ...tab, ...emptyAccount() }));

  return {
    lines,
    /** Line of this account whose quantity was changed last, for screen readers. */
    counted: counted?.accountId === active.id ? counted.line : undefined,
    /** Defined for the line to which a product was added last, with another object each time. */
    pickOf: (line: CartLine) => (picked?.key === line.key ? picked : undefined),
    isLocked,
    changedCatalogEntry,
    currentPriceOf,
    isVerifying,
    mayDecrease,
    /** Message about the first line that prevents the charge, and how to solve it. */
    problem: lines.map(problemOf).find(Boolean),
    offersQuantity,
    /** The first line whose typed quantity the stock allows by now. Each such line leaves less stock to the next. */
    bookedLine: lines.find(line => {
      const short = shortLineOf(line);
      return short && !isVerifying && offersQuantity(line, short.quantity);
    }),
    /** For a line of a saved sale, needs the permission to reduce: a lower price gives back money. */
    mayChangePrice: (line: CartLine) =>
      !isLocked &&
      (line.restored_quantity === undefined || (mayDecrease && !isPartPaid(active.restoreMovement))),
    /** True if a field shows an invalid number, which the total ignores. */
    hasInvalidInput: lines.some(hasInvalidInput),
    /** True if guests share the line. */
    isShared: (line: CartLine) => isShared(active, line),
    /** False for a line with a sold quantity, which is already paid. */
    mayShare: (line: CartLine) => !isOnCredit(active) && !line.restored_quantity,
    applyChange,
    measure,
    share: (line: CartLine) => onOpen({ dialog: 'split', line }),
    /** Removes all lines. Undefined if there are none, or if one of them cannot be removed. */
    clear: clearTo(() => 0),
    /** Removes what was changed of a saved sale. Undefined if one of its additions cannot be removed. */
    discardChanges: clearTo(line => line.restored_quantity ?? 0),

    add,
    /** Adds a product. With several presentations, the cashier chooses one first. */
    pick(product: ProductChoice, code: string) {
      // No line is picked if the stock does not allow another piece.
      setPicked(undefined);
      const [first, ...others] = product.presentations ?? [];
      if (others.length > 0) onOpen({ dialog: 'presentations', product, code });
      else add(newLine(product, first));
    },
    /** Sets the quantity; 0 removes the line. Returns false if the change was refused. */
    setQuantity: (line: CartLine, wanted: number) =>
      applyChange(line, { quantity: normalizeLineQuantity(line, wanted), typed_quantity: undefined }),
  };
}
