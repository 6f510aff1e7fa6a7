import { useId } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { ambiguousQuantityError, writeQuantity } from '../../shell/values/amounts.ts';
import { type CartLine, isVolumeLine, readLineQuantity } from '../bill/cart.ts';
import type { Cart } from './useCart.ts';
import { useCommitOnBlur } from './useCommitOnBlur.ts';

/** Keeps invalid text until it is corrected. Until then the order cannot be charged. */
export function QuantityField({ line, cart }: { line: CartLine; cart: Cart }) {
  const { t } = useTexts();
  const errorId = useId();
  const field = useCommitOnBlur(line.typed_quantity ?? writeQuantity(line.quantity), typed => {
    const isEmpty = typed.trim() === '';
    const quantity = isEmpty ? line.quantity : readLineQuantity(line, typed);
    if (quantity === undefined) return cart.applyChange(line, { typed_quantity: typed });
    const isSame = quantity === line.quantity && !line.typed_quantity;
    return (isSame || cart.setQuantity(line, quantity)) && !isEmpty;
  });
  const isVolume = isVolumeLine(line);
  return (
    <>
      <input
        aria-label={t('sale.quantity')}
        {...(line.typed_quantity && { 'aria-invalid': true, 'aria-describedby': errorId })}
        className={isVolume ? 'measured' : undefined}
        // On a numeric keyboard without a comma, 2,5 would be typed as 25.
        inputMode="decimal"
        disabled={cart.isLocked}
        {...field}
      />
      {line.typed_quantity && (
        <span id={errorId} className="error">
          {isVolume
            ? (ambiguousQuantityError(line.typed_quantity, t) ?? t('sale.badQuantity'))
            : t('sale.wholeOnly')}
        </span>
      )}
    </>
  );
}
