import { useQuery } from '@tanstack/react-query';
import { type ChangeEvent, useState } from 'react';
import { readAmount, writeAmount } from '../shell/amounts.ts';
import { request } from '../shell/api.ts';
import { pictureAddress } from '../shell/device.ts';
import { toastService } from '../shell/notifications.ts';
import { useRecordForm } from '../shell/recordForm.ts';
import type { MeasurementUnit, Product } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { Choice } from '../shell/ui/Choices.tsx';
import { AmountField, Field, SelectField, TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

const LARGEST_PICTURE = 5 * 1024 * 1024;

const NEW = {
  item_type: 'product' as 'product' | 'service',
  name: '',
  sku: '',
  category_id: '',
  inventory_unit_id: '',
  description: '',
  cost_price: '',
  selling_price: '',
};
type Values = typeof NEW;

const textOf = (value: number | string | null) => (value === null ? '' : String(value));
const priceOf = (value: number | null) => (value === null ? '' : writeAmount(value));

const valuesOf = (product: Product): Values => ({
  item_type: product.item_type === 'service' ? 'service' : 'product',
  name: product.name,
  sku: textOf(product.sku),
  category_id: textOf(product.category_id),
  inventory_unit_id: textOf(product.inventory_unit_id),
  description: textOf(product.description),
  cost_price: priceOf(product.cost_price),
  selling_price: priceOf(product.selling_price),
});

/** What the server stores. A field that was emptied loses its value. */
const productOf = (values: Values) => ({
  name: values.name.trim(),
  item_type: values.item_type,
  sku: values.sku.trim() || null,
  category_id: Number(values.category_id) || null,
  inventory_unit_id: Number(values.inventory_unit_id) || null,
  description: values.description.trim() || null,
  cost_price: readAmount(values.cost_price) ?? null,
  selling_price: readAmount(values.selling_price) ?? null,
});

/** With a picture, everything travels as a form, in which an empty text stands for no value. */
function formOf(product: object, picture: File | '') {
  const form = new FormData();
  form.append('image', picture);
  for (const [name, value] of Object.entries(product)) form.append(name, String(value ?? ''));
  return form;
}

interface ProductModalProps {
  id?: number | undefined;
  onSaved?: (product: Product) => void;
  onClose: () => void;
}

export function ProductModal({ id, onSaved, onClose }: ProductModalProps) {
  const { t } = useTexts();
  // A file that was picked, or an empty text where the stored picture goes.
  const [picture, setPicture] = useState<File | ''>();
  const { form, dialog, required, stored } = useRecordForm({
    kind: 'product',
    path: '/products',
    id,
    empty: NEW,
    valuesOf,
    bodyOf: values => (picture === undefined ? productOf(values) : formOf(productOf(values), picture)),
    onSaved,
    onClose,
  });
  const { errors } = form.formState;
  const isService = form.watch('item_type') === 'service';
  const categories = useChoices<{ category_id: number; name: string }>('/categories/dropdown');
  const units = useChoices<MeasurementUnit>('/measurement-units');

  const pick = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const [file] = target.files ?? [];
    if (!file) return;
    const isPicture = file.type.startsWith('image/');
    if (isPicture && file.size <= LARGEST_PICTURE) return setPicture(file);
    const reason = isPicture ? 'modals.product.imageTooLarge' : 'modals.product.invalidImageType';
    toastService.error(t('common.error'), t(reason));
  };
  const isAmount = (text: string) => text === '' || readAmount(text) !== undefined || t('controls.badAmount');
  const storedPicture = pictureAddress(stored?.image);
  const preview = picture ? URL.createObjectURL(picture) : picture === undefined ? storedPicture : undefined;

  return (
    <FormDialog {...dialog} note={t('modals.product.note')}>
      <div className="whole">
        <Choice
          label={t('products.kind')}
          value={isService ? 'service' : 'product'}
          onChoose={kind => {
            form.setValue('item_type', kind);
            if (kind === 'service') form.setValue('inventory_unit_id', '');
          }}
          options={[
            { value: 'product', text: t('modals.product.physical') },
            { value: 'service', text: t('products.service') },
          ]}
        />
      </div>
      <TextField
        isWhole
        label={t(isService ? 'modals.product.serviceName' : 'modals.product.productName')}
        placeholder={t('modals.product.productNamePlaceholder')}
        maxLength={200}
        error={errors.name?.message}
        {...form.register('name', required)}
      />
      <AmountField
        label={t('modals.product.costPrice')}
        error={errors.cost_price?.message}
        {...form.register('cost_price', { validate: isAmount })}
      />
      <AmountField
        label={t('modals.product.sellingPrice')}
        error={errors.selling_price?.message}
        {...form.register('selling_price', { validate: isAmount })}
      />
      <TextField label={t('modals.product.sku')} maxLength={50} {...form.register('sku')} />
      <SelectField
        label={t('modals.product.category')}
        {...form.register('category_id')}
        value={form.watch('category_id')}
      >
        <option value="">{t('modals.product.noCategory')}</option>
        {categories.map(({ category_id, name }) => (
          <option key={category_id} value={category_id}>
            {name}
          </option>
        ))}
      </SelectField>
      <SelectField
        isWhole
        label={t(isService ? 'modals.product.serviceUnit' : 'modals.product.unit')}
        note={t(isService ? 'modals.product.serviceUnitNote' : 'modals.product.unitNote')}
        {...form.register('inventory_unit_id')}
        value={form.watch('inventory_unit_id')}
      >
        <option value="">{t('modals.product.noUnit')}</option>
        {units.map(({ unit_id, name, symbol }) => (
          <option key={unit_id} value={unit_id}>
            {name} ({symbol})
          </option>
        ))}
      </SelectField>
      <TextArea
        label={t('modals.product.description')}
        placeholder={t('modals.product.descriptionPlaceholder')}
        {...form.register('description')}
      />
      <Field isWhole label={t('modals.product.image')}>
        {control => (
          <div className="with-sign">
            {preview && <img className="picture" src={preview} alt="" />}
            <input {...control} type="file" accept="image/*" onChange={pick} />
            {preview && (
              <Button onClick={() => setPicture(storedPicture ? '' : undefined)}>{t('common.delete')}</Button>
            )}
          </div>
        )}
      </Field>
    </FormDialog>
  );
}

function useChoices<Row>(path: string): Row[] {
  const { data } = useQuery({
    queryKey: [path, 'choices'],
    queryFn: async () => (await request<Row[]>(path)).data,
    staleTime: 300_000,
  });
  return data ?? [];
}
