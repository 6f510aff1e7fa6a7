import { FlaskConical, Percent } from 'lucide-react';
import { useState } from 'react';
import type { UseFormReturn } from 'react-hook-form';
import { fieldsOf } from '../../shell/records/validationRules.ts';
import { useUnitPrice } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { amountError, isUnreadable, readAmount, writeAmount } from '../../shell/values/amounts.ts';
import { volumeUnitOf } from '../../shell/values/volumes.ts';
import { CostCalculator } from '../calculators/CostCalculator.tsx';
import { MarginCalculator } from '../calculators/MarginCalculator.tsx';
import type { MeasurementUnit, Product } from '../catalogTypes.ts';
import { findPresentationPrices, type ProductValues } from './productForm.ts';

interface ProductPriceFieldsProps {
  form: UseFormReturn<ProductValues>;
  /** The unit in which the product is counted; undefined until one is selected. */
  unit: MeasurementUnit | undefined;
  units: readonly MeasurementUnit[];
  /** The stored product; undefined for a new one. */
  stored: Product | undefined;
}

/** Fields for the cost and the selling price, with a calculator for each. */
export function ProductPriceFields({ form, unit, units, stored }: ProductPriceFieldsProps) {
  const { t } = useTexts();
  const writePrice = useUnitPrice();
  const [calculator, setCalculator] = useState<'volume' | 'margin'>();
  const field = fieldsOf(form);
  const [kind, typedCost, selling_price, inventory_unit_id] = form.watch([
    'item_type',
    'cost_price',
    'selling_price',
    'inventory_unit_id',
  ]);
  const cost = readAmount(typedCost);
  const volumeUnit = kind === 'service' ? undefined : volumeUnitOf(unit);
  const isAmount = (text: string) => !isUnreadable(text) || amountError(text, t);
  const write = (name: 'cost_price' | 'selling_price', amount: number) =>
    form.setValue(name, writeAmount(amount), { shouldDirty: true, shouldValidate: true });
  const prices = findPresentationPrices(stored, { selling_price, inventory_unit_id }, units);
  const [changed, kept] = [prices.changed, prices.kept].map(list =>
    list.map(({ name, sale_price }) => `${name} (${writePrice(sale_price)})`).join(', '),
  );
  const notes = [
    changed && t('modals.product.changePrice', { changed }),
    kept && t('modals.product.keepPrice', { kept }),
  ];

  const choice = kind === 'product' && (
    <div className="whole">
      <RadioGroup
        label={t('modals.product.calculator.title')}
        value={calculator ?? 'margin'}
        onChoose={setCalculator}
        options={[
          { value: 'volume', text: t('modals.product.calculator.volume') },
          { value: 'margin', text: t('modals.product.calculator.margin') },
        ]}
      />
    </div>
  );
  const panelPropsOf = (name: typeof calculator) => ({
    isOpen: calculator === name,
    onClose: () => setCalculator(undefined),
    choice,
  });
  return (
    <>
      <FormHead title={t('modals.product.prices')} note={t('modals.product.pricesNote')} />
      <AmountField
        label={t('modals.product.costPrice')}
        note={kind === 'product' && !typedCost.trim() ? t('modals.product.noCost') : ''}
        after={
          volumeUnit && (
            <IconButton
              icon={FlaskConical}
              label={t('modals.product.calculator.openVolume')}
              aria-expanded={calculator === 'volume'}
              onClick={() => setCalculator('volume')}
            />
          )
        }
        {...field('cost_price', { validate: isAmount })}
      />
      <AmountField
        label={t('modals.product.sellingPrice')}
        note={kind === 'product' ? notes.filter(Boolean).join(' ') : ''}
        after={
          <IconButton
            icon={Percent}
            label={t('modals.product.calculator.openMargin')}
            aria-expanded={calculator === 'margin'}
            onClick={() => setCalculator('margin')}
          />
        }
        {...field('selling_price', { validate: isAmount })}
      />
      <CostCalculator
        {...panelPropsOf('volume')}
        ownUnit={volumeUnit}
        symbol={unit?.symbol || volumeUnit?.symbol}
        onUse={amount => {
          write('cost_price', amount);
          setCalculator('margin');
        }}
      />
      <MarginCalculator
        {...panelPropsOf('margin')}
        cost={cost}
        onUse={(price, baseCost) => {
          write('selling_price', price);
          // With another cost, the profit of each sale would not be the calculated one.
          write('cost_price', baseCost);
        }}
      />
    </>
  );
}
