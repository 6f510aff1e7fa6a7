import { useQuery } from '@tanstack/react-query';
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useForm } from 'react-hook-form';
import { request } from '../shell/api.ts';
import { useChange } from '../shell/lists.ts';
import type { Location, Product } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { SelectField, TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { LocationModal } from './LocationModal.tsx';
import { ProductModal } from './ProductModal.tsx';

const TYPES = ['ADJUSTMENT', 'OPENING_STOCK', 'TRANSFER', 'ORDER_PURCHASE'] as const;
const ONLY_ARRIVES: readonly string[] = ['OPENING_STOCK', 'ORDER_PURCHASE'];

const NEW = {
  reference_type: 'OPENING_STOCK' as (typeof TYPES)[number],
  movement_type: 'IN' as 'IN' | 'OUT',
  product_id: '',
  location_id: '',
  quantity: '',
  lot_number: '',
  expiration_date: '',
  description: '',
};

const quantityOf = (text: string) => Number(text.trim().replace(',', '.') || Number.NaN);

/** Goods that arrive or leave without a sale. */
export function StockMovementModal({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  const [adding, setAdding] = useState<'product' | 'location'>();
  const form = useForm({ defaultValues: NEW });
  const { errors } = form.formState;
  const [type, direction, product, location] = form.watch([
    'reference_type',
    'movement_type',
    'product_id',
    'location_id',
  ]);
  const isOut = direction === 'OUT';
  const products = useQuery({
    queryKey: ['/products', 'dropdown'],
    queryFn: async () => (await request<Product[]>('/products/dropdown/all')).data,
  });
  const locations = useQuery({
    queryKey: ['/locations', 'dropdown'],
    queryFn: async () => (await request<Location[]>('/locations/dropdown/all')).data,
  });
  const stock = useQuery({
    queryKey: ['/stockMovements', 'inventory', product, location],
    queryFn: async () => {
      const path = `/stockMovements/inventory/${product}/${location}`;
      return (await request<{ quantity: number }>(path)).data.quantity;
    },
    enabled: isOut && product !== '' && location !== '',
  });

  const saving = useChange<typeof NEW>({
    change: ({ product_id, location_id, quantity, lot_number, expiration_date, description, ...kind }) => {
      const arrival = {
        lot_number: lot_number.trim() || undefined,
        expiration_date: expiration_date || undefined,
      };
      const body = {
        ...kind,
        product_id: Number(product_id),
        location_id: Number(location_id),
        quantity: quantityOf(quantity),
        description: description.trim() || undefined,
        ...(!isOut && arrival),
      };
      return request('/stockMovements', { method: 'POST', body });
    },
    refreshes: ['/stockMovements', '/products', '/reserved-quantities'],
    done: t('modals.stockMovement.createSuccess'),
    onDone: onClose,
  });

  const select = async (field: 'product_id' | 'location_id', id: number) => {
    await (field === 'product_id' ? products : locations).refetch();
    form.setValue(field, String(id), { shouldValidate: true });
  };

  return (
    <FormDialog
      title={t('modals.stockMovement.title')}
      submit={t('modals.stockMovement.createButton')}
      isBusy={saving.isPending}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <SelectField
        label={t('modals.stockMovement.type')}
        {...form.register('reference_type', {
          onChange: ({ target }) =>
            ONLY_ARRIVES.includes(target.value) && form.setValue('movement_type', 'IN'),
        })}
      >
        {TYPES.map(each => (
          <option key={each} value={each}>
            {t(`modals.stockMovement.types.${each}`)}
          </option>
        ))}
      </SelectField>
      <SelectField
        label={t('modals.stockMovement.movementType')}
        disabled={ONLY_ARRIVES.includes(type)}
        value={direction}
        onChange={event => form.setValue('movement_type', event.target.value as 'IN')}
      >
        <option value="IN">{t('modals.stockMovement.in')}</option>
        <option value="OUT">{t('modals.stockMovement.out')}</option>
      </SelectField>
      <SelectField
        label={t('modals.stockMovement.product')}
        error={errors.product_id?.message}
        {...form.register('product_id', { required: t('controls.required') })}
        value={product}
      >
        <option value="">{t('modals.stockMovement.productPlaceholder')}</option>
        {products.data
          ?.filter(({ item_type }) => item_type !== 'service')
          .map(({ product_id, name, sku }) => (
            <option key={product_id} value={product_id}>
              {sku ? `${name} (${sku})` : name}
            </option>
          ))}
      </SelectField>
      <SelectField
        label={t('modals.stockMovement.location')}
        error={errors.location_id?.message}
        {...form.register('location_id', { required: t('controls.required') })}
        value={location}
      >
        <option value="">{t('modals.stockMovement.locationPlaceholder')}</option>
        {locations.data?.map(({ location_id, name }) => (
          <option key={location_id} value={location_id}>
            {name}
          </option>
        ))}
      </SelectField>
      <Button icon={Plus} onClick={() => setAdding('product')}>
        {t('modals.stockMovement.addProduct')}
      </Button>
      <Button icon={Plus} onClick={() => setAdding('location')}>
        {t('modals.stockMovement.addLocation')}
      </Button>
      <TextField
        isWhole
        className="number"
        inputMode="decimal"
        label={t('modals.stockMovement.quantity')}
        note={
          stock.data === undefined ? undefined : t('modals.stockMovement.available', { count: stock.data })
        }
        error={errors.quantity?.message}
        {...form.register('quantity', {
          validate: text => {
            if (!(quantityOf(text) > 0)) return t('controls.badQuantity');
            const isThere = stock.data === undefined || quantityOf(text) <= stock.data;
            return isThere || t('modals.stockMovement.available', { count: stock.data });
          },
        })}
      />
      {!isOut && (
        <>
          <TextField label={t('modals.stockMovement.lot')} maxLength={100} {...form.register('lot_number')} />
          <TextField
            label={t('modals.stockMovement.expiry')}
            type="date"
            {...form.register('expiration_date')}
          />
        </>
      )}
      <TextArea
        label={t('modals.stockMovement.notes')}
        placeholder={t('modals.stockMovement.notesPlaceholder')}
        {...(errors.description?.message && { error: errors.description.message })}
        {...form.register('description', {
          validate: text => !isOut || text.trim() !== '' || t('modals.stockMovement.reasonRequired'),
        })}
      />
      {adding === 'product' && (
        <ProductModal
          onSaved={({ product_id }) => select('product_id', product_id)}
          onClose={() => setAdding(undefined)}
        />
      )}
      {adding === 'location' && (
        <LocationModal
          onSaved={({ location_id }) => select('location_id', location_id)}
          onClose={() => setAdding(undefined)}
        />
      )}
    </FormDialog>
  );
}
