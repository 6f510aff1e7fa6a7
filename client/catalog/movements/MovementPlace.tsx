import { Plus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useChoices } from '../../shell/records/choices.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { SelectField } from '../../shell/ui/Field.tsx';
import { LocationModal } from '../LocationModal.tsx';
import { ProductModal } from '../products/ProductModal.tsx';
import type { Location, Product } from '../records.ts';
import { choiceOf, type MovementForm } from './movementForm.ts';

interface MovementPlaceProps {
  form: MovementForm;
  isProductFixed: boolean | undefined;
  isLocationFixed: boolean | undefined;
}

/** What moves and where. What the shop lacks is created on the way, and then chosen. */
export function MovementPlace({ form, isProductFixed, isLocationFixed }: MovementPlaceProps) {
  const { t } = useTexts();
  const products = useChoices<Product>('/products');
  const locations = useChoices<Location>('/locations');
  const mayAddProduct = useRights('products').create;
  const mayAddLocation = useRights('locations').create;
  const chooseProduct = async ({ product_id, item_type }: Product) => {
    await products.refetch();
    // A service is never in stock.
    if (item_type !== 'service') form.setValue('product_id', String(product_id), { shouldValidate: true });
  };
  const chooseLocation = async ({ location_id }: Location) => {
    await locations.refetch();
    form.setValue('location_id', String(location_id), { shouldValidate: true });
  };
  return (
    <>
      <ExtensibleField
        {...choiceOf(form, 'product_id', t)}
        label={`${t('modals.stockMovement.product')} *`}
        disabled={isProductFixed}
        addition={mayAddProduct && t('modals.stockMovement.addProduct')}
        editor={close => <ProductModal onSaved={chooseProduct} onClose={close} />}
      >
        <option value="">{t('modals.stockMovement.productPlaceholder')}</option>
        {products.data
          ?.filter(({ item_type }) => item_type !== 'service')
          .map(({ product_id, name, sku }) => (
            <option key={product_id} value={product_id}>
              {sku ? `${name} (${sku})` : name}
            </option>
          ))}
      </ExtensibleField>
      <ExtensibleField
        {...choiceOf(form, 'location_id', t)}
        label={`${t('modals.stockMovement.location')} *`}
        disabled={isLocationFixed}
        addition={mayAddLocation && t('modals.stockMovement.addLocation')}
        editor={close => <LocationModal onSaved={chooseLocation} onClose={close} />}
      >
        <option value="">{t('modals.stockMovement.locationPlaceholder')}</option>
        {locations.data?.map(({ location_id, name }) => (
          <option key={location_id} value={location_id}>
            {name}
          </option>
        ))}
      </ExtensibleField>
    </>
  );
}

interface ExtensibleFieldProps extends Omit<Parameters<typeof SelectField>[0], 'after'> {
  /** What the button says that creates what the list lacks; false for those who may not. */
  addition: string | false;
  editor: (close: () => void) => ReactNode;
}

function ExtensibleField({ addition, editor, ...field }: ExtensibleFieldProps) {
  const [isAdding, setAdding] = useState(false);
  const mayAdd = addition && !field.disabled;
  return (
    <>
      <SelectField
        isWhole
        {...field}
        after={mayAdd && <IconButton icon={Plus} label={addition} onClick={() => setAdding(true)} />}
      />
      {isAdding && editor(() => setAdding(false))}
    </>
  );
}
