import { Minus, Plus, Tag, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { ProductPicture } from '../catalog/ProductsScreen.tsx';
import { readAmount, writeAmount } from '../shell/amounts.ts';
import { useSettings } from '../shell/companySettings.ts';
import { formatMoney } from '../shell/formatting.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { IconButton } from '../shell/ui/Button.tsx';
import { AmountField, TextField } from '../shell/ui/Field.tsx';
import { Badge } from '../shell/ui/Signs.tsx';
import { amountsOf, type CartLine, fallsShort, neededUnits, readQuantity, takesDecimals } from './cart.ts';

interface CartLineRowProps {
  line: CartLine;
  isDisabled: boolean;
  mayDecrease: boolean;
  mayChangePrice: boolean;
  onChange: (line: CartLine) => void;
  onRemove: () => void;
}

export function CartLineRow({
  line,
  isDisabled,
  mayDecrease,
  mayChangePrice,
  onChange,
  onRemove,
}: CartLineRowProps) {
  const { t } = useTexts();
  const { currency } = useSettings();
  const [isOpen, setOpen] = useState(false);
  const { quantity, product, presentation } = line;
  const setQuantity = (next: number) => (next > 0 ? onChange({ ...line, quantity: next }) : onRemove());
  return (
    <li className="cart-line">
      <ProductPicture product={product} />
      <p className="name">
        {product.name} {presentation && <Badge>{presentation.name}</Badge>}{' '}
        {product.item_type === 'service' && <Badge tone="brand">{t('products.service')}</Badge>}{' '}
        {fallsShort(line) && (
          <Badge tone="bad">
            {t('sale.short', { needed: neededUnits(line), available: line.available_quantity })}
          </Badge>
        )}
      </p>
      <p className="money">{formatMoney(amountsOf(line).total, currency)}</p>
      <div className="controls">
        <div className="stepper">
          <button
            type="button"
            aria-label={t('sale.decrease')}
            disabled={isDisabled || !mayDecrease}
            onClick={() => setQuantity(quantity - 1)}
          >
            <Minus aria-hidden />
          </button>
          <QuantityField
            key={quantity}
            line={line}
            isDisabled={isDisabled}
            mayDecrease={mayDecrease}
            onChange={setQuantity}
          />
          <button
            type="button"
            aria-label={t('sale.increase')}
            disabled={isDisabled}
            onClick={() => setQuantity(quantity + 1)}
          >
            <Plus aria-hidden />
          </button>
        </div>
        <IconButton
          icon={Tag}
          label={t('sale.adjustPrice')}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        />
        <IconButton
          icon={Trash2}
          label={t('sale.remove')}
          disabled={isDisabled || !mayDecrease}
          onClick={onRemove}
        />
      </div>
      {isOpen && <PricePanel line={line} mayChangePrice={mayChangePrice} onChange={onChange} />}
    </li>
  );
}

interface QuantityFieldProps {
  line: CartLine;
  isDisabled: boolean;
  mayDecrease: boolean;
  onChange: (quantity: number) => void;
}

/** A typed quantity counts once the field is left, or with Enter: "12" is no "1" on its way. */
function QuantityField({ line, isDisabled, mayDecrease, onChange }: QuantityFieldProps) {
  const { t } = useTexts();
  const [typed, type] = useState(String(line.quantity));
  const settle = () => {
    const quantity = readQuantity(line, typed);
    if (quantity === undefined || (quantity < line.quantity && !mayDecrease)) type(String(line.quantity));
    else if (quantity !== line.quantity) onChange(quantity);
  };
  return (
    <input
      aria-label={t('sale.quantity')}
      inputMode={takesDecimals(line) ? 'decimal' : 'numeric'}
      disabled={isDisabled}
      value={typed}
      onChange={event => type(event.target.value)}
      onFocus={event => event.target.select()}
      onBlur={settle}
      onKeyDown={event => event.key === 'Enter' && settle()}
    />
  );
}

interface PricePanelProps {
  line: CartLine;
  mayChangePrice: boolean;
  onChange: (line: CartLine) => void;
}

function PricePanel({ line, mayChangePrice, onChange }: PricePanelProps) {
  const { t } = useTexts();
  const { currency } = useSettings();
  const [typed, setTyped] = useState({
    unit_price: writeAmount(line.unit_price),
    discount_rate: line.discount_rate ? writeAmount(line.discount_rate) : '',
    tax_rate: line.tax_rate ? writeAmount(line.tax_rate) : '',
  });
  const { discount, tax } = amountsOf(line);
  const fieldOf = (name: keyof typeof typed, most = Number.POSITIVE_INFINITY) => {
    const amount = typed[name] ? readAmount(typed[name]) : 0;
    const isGood = amount !== undefined && amount <= most;
    return {
      value: typed[name],
      error: isGood ? undefined : t('controls.badAmount'),
      onChange: ({ target: { value } }: { target: { value: string } }) => {
        setTyped({ ...typed, [name]: value });
        const next = value ? readAmount(value) : 0;
        if (next !== undefined && next <= most) onChange({ ...line, [name]: next });
      },
    };
  };
  return (
    <div className="panel price-panel">
      {mayChangePrice ? (
        <AmountField label={t('sale.unitPrice')} {...fieldOf('unit_price')} />
      ) : (
        <p className="whole note">{t('sale.priceLocked')}</p>
      )}
      <TextField
        className="number"
        inputMode="decimal"
        label={t('sale.discountRate')}
        note={formatMoney(discount, currency)}
        {...fieldOf('discount_rate', 100)}
      />
      <TextField
        className="number"
        inputMode="decimal"
        label={t('sale.taxRate')}
        note={formatMoney(tax, currency)}
        {...fieldOf('tax_rate', 100)}
      />
    </div>
  );
}
