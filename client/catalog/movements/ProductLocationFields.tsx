import { Plus } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { useController } from 'react-hook-form';
import { useChoices } from '../../shell/records/choices.ts';
import { rulesOf } from '../../shell/records/validationRules.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { SearchSelect } from '../../shell/ui/SearchSelect.tsx';
import type { Location, Product, ProductChoice } from '../catalogTypes.ts';
import { LocationModal } from '../LocationModal.tsx';
import { codesOf, packageCodesOf } from '../productCodes.ts';
import { ProductModal } from '../products/ProductModal.tsx';
import { type MovementForm, selectPropsOf } from './movementForm.ts';

interface ProductLocationFieldsProps {
  form: MovementForm;
  /** True if product and location are preset and cannot be changed. */
  isFixed: boolean;
}

/** Fields for the product and the location. A missing one can be created here, and is then selected. */
export function ProductLocationFields({ form, isFixed }: ProductLocationFieldsProps) {
  const { t } = useTexts();
  const products = useChoices<ProductChoice>('/products');
  const locations = useChoices<Location>('/locations');
  const mayAddProduct = useRights('products').create && !isFixed;
  const mayAddLocation = useRights('locations').create && !isFixed;
  const goods = useMemo(
    () => products.data?.filter(({ item_type }) => item_type !== 'service') ?? [],
    [products.data],
  );
  const { field: product, fieldState } = useController({
    control: form.control,
    name: 'product_id',
    rules: rulesOf(t).required,
  });
  const chooseProduct = async ({ product_id, item_type }: Product) => {
    await products.refetch();
    // A service has no stock, so it cannot be selected.
    if (item_type !== 'service') form.setValue('product_id', String(product_id), { shouldValidate: true });
  };
  const chooseLocation = async ({ location_id }: Location) => {
    await locations.refetch();
    form.setValue('location_id', String(location_id), { shouldValidate: true });
  };
  return (
    <>
      <SearchSelect
        isWhole
        ref={product.ref}
        {...fieldTexts(t, 'modals.stockMovement.product', '*')}
        error={fieldState.error?.message}
        disabled={isFixed}
        items={goods}
        keyOf={keyOf}
        textOf={textOf}
        codesOf={codesOf}
        variantsOf={packageCodesOf}
        value={product.value}
        onChoose={product.onChange}
        after={
          mayAddProduct && (
            <AddRecordButton
              label={t('modals.stockMovement.addProduct')}
              editor={close => <ProductModal onSaved={chooseProduct} onClose={close} />}
            />
          )
        }
      />
      <SelectField
        isWhole
        {...selectPropsOf(form, 'location_id', t)}
        label={`${t('modals.stockMovement.location')} *`}
        disabled={isFixed}
        after={
          mayAddLocation && (
            <AddRecordButton
              label={t('modals.stockMovement.addLocation')}
              editor={close => <LocationModal onSaved={chooseLocation} onClose={close} />}
            />
          )
        }
      >
        <option value="">{t('modals.stockMovement.locationPlaceholder')}</option>
        <Options of={locations.data?.map(({ location_id, name }) => [location_id, name])} />
      </SelectField>
    </>
  );
}

const keyOf = ({ product_id }: ProductChoice) => String(product_id);
const textOf = ({ name, sku }: ProductChoice) => (sku ? `${name} (${sku})` : name);

interface AddRecordButtonProps {
  label: string;
  editor: (close: () => void) => ReactNode;
}

/** Button beside a selection that opens the dialog for a new record. */
function AddRecordButton({ label, editor }: AddRecordButtonProps) {
  const [isAdding, setAdding] = useState(false);
  return (
    <>
      <IconButton icon={Plus} label={label} onClick={() => setAdding(true)} />
      {isAdding && editor(() => setAdding(false))}
    </>
  );
}
