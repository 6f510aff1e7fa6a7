import { FlaskConical } from 'lucide-react';
import { useState } from 'react';
import { subtractStock } from '../../../shared/packages.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { NumberField } from '../../shell/ui/NumberField.tsx';
import { quantityError, readQuantity, writeQuantity } from '../../shell/values/amounts.ts';
import { volumeUnitOf } from '../../shell/values/volumes.ts';
import { VolumeCalculator } from '../calculators/VolumeCalculator.tsx';
import type { Product } from '../catalogTypes.ts';
import { PackagesNotice } from '../products/PackagesNotice.tsx';
import type { MovementForm } from './movementForm.ts';

/** Quantity of a movement, limited to the stock for outgoing goods. Volumes can be converted from another unit. */
export function MovementQuantityField({ form }: { form: MovementForm }) {
  const { t } = useTexts();
  const chosen = form.watch('product_id');
  const product = useChoices<Product>('/products').data?.find(each => String(each.product_id) === chosen);
  // The product whose calculator is open. Any other product starts with a closed one.
  const [calculatorProductId, setCalculatorProductId] = useState<number>();
  const { onHand, isChecking, failure } = useStockOnHand(form);
  const { inventoryUnit, unit, product_id } = product ?? {};
  const volumeUnit = volumeUnitOf(inventoryUnit, unit);
  const isCalculatorOpen = calculatorProductId !== undefined && calculatorProductId === product_id;
  // Without thousands separators, because the user may copy the number into the field.
  const onHandText = onHand === undefined ? undefined : writeQuantity(onHand);
  const available = onHandText && `${t('fallback.availableQuantity')}: ${onHandText}`;

  const validate = (text: string) => {
    const quantity = readQuantity(text) ?? 0;
    if (quantity <= 0) return quantityError(text, t);
    if (onHand === undefined || subtractStock(onHand, quantity) >= 0) return true;
    return `${t('fallback.quantityNotAvailable')}: ${onHandText}`;
  };
  // Validates again: since the form was refused, the stock may have been read or another location selected.
  const fault = form.formState.errors.quantity && validate(form.watch('quantity'));
  return (
    <>
      <NumberField
        isWhole
        {...fieldTexts(t, 'modals.stockMovement.quantity', '*')}
        note={isChecking ? t('fallback.checkingInventory') : (available ?? failure)}
        error={typeof fault === 'string' ? fault : onHand === 0 ? available : undefined}
        after={
          <>
            {inventoryUnit && <span>{inventoryUnit.symbol}</span>}
            {volumeUnit && (
              <IconButton
                icon={FlaskConical}
                label={t('modals.stockMovement.volume.title')}
                aria-expanded={isCalculatorOpen}
                onClick={() => setCalculatorProductId(isCalculatorOpen ? undefined : product_id)}
              />
            )}
          </>
        }
        {...form.register('quantity', { validate })}
      />
      {product && <PackagesNotice product={product} />}
      {volumeUnit && (
        <VolumeCalculator
          key={product_id}
          isOpen={isCalculatorOpen}
          ownUnit={volumeUnit}
          precision={inventoryUnit?.precision}
          onClose={() => setCalculatorProductId(undefined)}
          onUse={quantity => form.setValue('quantity', writeQuantity(quantity), { shouldValidate: true })}
        />
      )}
    </>
  );
}

/** Stock at the selected location, for outgoing goods. While it is unknown, only the server checks the quantity. */
function useStockOnHand(form: MovementForm) {
  const [direction, product, location] = form.watch(['movement_type', 'product_id', 'location_id']);
  const isNeeded = direction === 'OUT' && product !== '' && location !== '';
  const { data, isFetching, error } = useApiQuery<{ quantity: number }>(
    `/stockMovements/inventory/${product}/${location}`,
    { enabled: isNeeded },
  );
  if (!isNeeded || isFetching) return { isChecking: isFetching };
  return { onHand: data?.quantity, failure: error?.message };
}
