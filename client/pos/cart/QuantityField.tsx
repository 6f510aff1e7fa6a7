import { useState } from 'react';
import { flushSync } from 'react-dom';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { writeQuantity } from '../../shell/values/amounts.ts';
import { type CartLine, isVolumeLine, readLineQuantity } from '../bill/cart.ts';
import type { Cart } from './useCart.ts';

/** A typed quantity counts once the field is left, or with Enter: "12" is no "1" on its way. */
export function QuantityField({ line, cart }: { line: CartLine; cart: Cart }) {
  const { t } = useTexts();
  /** None while the field shows the quantity of the line. */
  const [typed, type] = useState<string>();
  const settle = () => {
    const quantity = readLineQuantity(line, typed ?? '');
    type(undefined);
    if (quantity !== undefined && quantity !== line.quantity) cart.setQuantity(line, quantity);
  };
  return (
    <input
      aria-label={t('sale.quantity')}
      inputMode={isVolumeLine(line) ? 'decimal' : 'numeric'}
      disabled={cart.isLocked}
      value={typed ?? writeQuantity(line.quantity)}
      onChange={event => type(event.target.value)}
      onFocus={event => event.target.select()}
      onBlur={settle}
      onKeyDown={event => {
        if (event.key !== 'Enter') return;
        flushSync(settle);
        // Another number takes the place of this one.
        event.currentTarget.select();
      }}
    />
  );
}
