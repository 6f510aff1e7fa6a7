import type { ComponentProps } from 'react';
import { useMoney, useUnitPrice } from '../../shell/session/companySettings.ts';
import { roleNamesOf } from '../../shell/session/permissions.ts';
import { useSession } from '../../shell/session/session.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { AmountField, NumberField } from '../../shell/ui/NumberField.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { numberKinds } from '../../shell/values/amounts.ts';
import { amountsOf, type CartLine, nameOf, type PriceName } from '../bill/cart.ts';
import type { Cart } from './useCart.ts';
import { useCommitOnBlur } from './useCommitOnBlur.ts';

interface PricePanelProps {
  line: CartLine;
  cart: Cart;
}

/** Price, discount and tax of a line. Only administrators can change the price. */
export function PricePanel(props: PricePanelProps) {
  const { line } = props;
  const user = useSession()?.user;
  const { t } = useTexts();
  const money = useMoney();
  const writePrice = useUnitPrice();
  const { discount, tax } = amountsOf(line);
  return (
    <fieldset className="price-panel tray" aria-label={nameOf(line)}>
      {user && roleNamesOf(user).includes('admin') ? (
        <PriceField
          {...props}
          isWhole
          name="unit_price"
          placeholder=""
          label={t('sale.unitPrice')}
          note={t('sale.unitPriceNote')}
        />
      ) : (
        <div className="field whole">
          <span className="label">{t('sale.unitPrice')}</span>
          <p className="marks">
            <strong>{line.unit_price === null ? t('sale.noPrice') : writePrice(line.unit_price)}</strong>{' '}
            <Badge>{t('sale.adminOnly')}</Badge>
          </p>
          <p className="note">{t('sale.priceLocked')}</p>
        </div>
      )}
      <PriceField {...props} name="discount_rate" label={t('sale.discountRate')} note={money(discount)} />
      <PriceField {...props} name="tax_rate" label={t('sale.taxRate')} note={money(tax)} />
    </fieldset>
  );
}

type PriceFieldProps = PricePanelProps & ComponentProps<typeof NumberField> & { name: PriceName };

/** Keeps invalid text until it is corrected. Until then the order cannot be charged, and its total ignores the text. */
function PriceField({ line, cart, name, ...more }: PriceFieldProps) {
  const { t } = useTexts();
  const isRate = name !== 'unit_price';
  const defaultValue = isRate ? 0 : line.product.selling_price;
  const current = line[name] ?? null;
  const kind = numberKinds[isRate ? 'percentage' : 'amount'];
  const errorOf = (text: string) => {
    const number = kind.read(text);
    if (number === undefined) return text.trim() ? kind.errorOf(text, t) : undefined;
    return name === 'discount_rate' && number > 100 ? t('sale.tooMuchDiscount') : undefined;
  };
  const written = current === null || (isRate && current === 0) ? '' : kind.write(current);
  const field = useCommitOnBlur(line.typed_prices?.[name] ?? written, typed => {
    const isFaulty = errorOf(typed) !== undefined;
    const isApplied = cart.applyChange(line, {
      [name]: isFaulty ? defaultValue : (kind.read(typed) ?? defaultValue),
      typed_prices: { ...line.typed_prices, [name]: isFaulty ? typed : undefined },
    });
    return isApplied && !isFaulty;
  });
  const Input = isRate ? NumberField : AmountField;
  return <Input {...more} {...field} disabled={!cart.mayChangePrice(line)} error={errorOf(field.value)} />;
}
