import { useState } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { roleNamesOf } from '../../shell/session/permissions.ts';
import { useSession } from '../../shell/session/session.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { AmountField, NumberField } from '../../shell/ui/Field.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { amountsOf, type CartLine } from '../bill/cart.ts';
import type { Cart } from './useCart.ts';

/** The price of one line, with its discount and its tax. */
export function PricePanel({ line, cart }: { line: CartLine; cart: Cart }) {
  const user = useSession()?.user;
  const { t } = useTexts();
  const money = useMoney();
  const [typed, setTyped] = useState({
    unit_price: line.unit_price === null ? '' : writeAmount(line.unit_price),
    discount_rate: line.discount_rate ? writeAmount(line.discount_rate) : '',
    tax_rate: line.tax_rate ? writeAmount(line.tax_rate) : '',
  });
  const { discount, tax } = amountsOf(line);
  const fieldOf = (name: keyof typeof typed, empty: number | null, most = Number.POSITIVE_INFINITY) => {
    const read = (text: string) => (text ? readAmount(text) : empty);
    const doubtAbout = (amount: number | null | undefined) => {
      if (amount === undefined) return t('controls.badAmount');
      return (amount ?? 0) > most ? t('sale.tooMuchDiscount') : undefined;
    };
    return {
      value: typed[name],
      disabled: !cart.mayPrice(line),
      error: doubtAbout(read(typed[name])),
      onChange: ({ target: { value } }: { target: { value: string } }) => {
        setTyped({ ...typed, [name]: value });
        if (!doubtAbout(read(value))) cart.changeTo(line, { [name]: read(value) });
      },
    };
  };
  return (
    <div className="price-panel tray">
      {user && roleNamesOf(user).includes('admin') ? (
        <AmountField
          isWhole
          placeholder=""
          label={t('sale.unitPrice')}
          note={t('sale.unitPriceNote')}
          {...fieldOf('unit_price', line.product.selling_price)}
        />
      ) : (
        <div className="field whole">
          <span className="label">{t('sale.unitPrice')}</span>
          <p className="marks">
            <strong>{line.unit_price === null ? t('sale.noPrice') : money(line.unit_price)}</strong>{' '}
            <Badge>{t('sale.adminOnly')}</Badge>
          </p>
          <p className="note">{t('sale.priceLocked')}</p>
        </div>
      )}
      <NumberField
        label={t('sale.discountRate')}
        note={money(discount)}
        {...fieldOf('discount_rate', 0, 100)}
      />
      <NumberField label={t('sale.taxRate')} note={money(tax)} {...fieldOf('tax_rate', 0)} />
    </div>
  );
}
