import { useRef } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useChoices, useDeselectDeleted, withStored } from '../../shell/records/choices.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { type RecordModalProps, useRecordForm } from '../../shell/records/useRecordForm.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { Options, SelectField, TextArea, TextField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { Category, MeasurementUnit, Product } from '../catalogTypes.ts';
import { ProductImageField } from './ProductImageField.tsx';
import { ProductPriceFields } from './ProductPriceFields.tsx';
import { NEW_PRODUCT, pricesOf, valuesOf } from './productForm.ts';

export function ProductModal(props: RecordModalProps<Product>) {
  const { t } = useTexts();
  const { form, field, dialog, required, stored } = useRecordForm({
    ...props,
    kind: 'product',
    path: '/products',
    empty: NEW_PRODUCT,
    valuesOf,
    bodyOf: pricesOf,
    onRefused: (reason): boolean => {
      // In every language, the server's message about a duplicate SKU contains this text.
      if (!reason.includes("sku: '")) return false;
      form.setError('sku', { message: t('modals.product.duplicateSKU') }, { shouldFocus: true });
      toastService.error(t('modals.product.duplicateSKU'), t('modals.product.duplicateSKUDesc'));
      return true;
    },
  });
  const stock = useApiQuery<boolean>(`/products/${props.id}/in-stock`, {
    enabled: props.id !== undefined,
    gcTime: 0,
  });
  const allCategories = useChoices<Category>('/categories').data;
  const categories = withStored(allCategories, [stored?.category], 'category_id');
  useDeselectDeleted(form, 'category_id', allCategories && categories.map(({ category_id }) => category_id));
  const units = withStored(
    useChoices<MeasurementUnit>('/measurement-units').data,
    [stored?.inventoryUnit],
    'unit_id',
  );
  const [kind, categoryId, unitId, image] = form.watch([
    'item_type',
    'category_id',
    'inventory_unit_id',
    'image',
  ]);
  const isService = kind === 'service';
  const unitOfGoods = useRef(unitId);
  /** A service begins without a unit. The unit returns if the user chooses goods again. */
  const chooseKind = (next: typeof kind) => {
    if (next === 'service') unitOfGoods.current = unitId;
    form.setValue('item_type', next);
    form.setValue('inventory_unit_id', next === 'service' ? '' : unitOfGoods.current);
  };
  const unit = units.find(({ unit_id }) => String(unit_id) === unitId);
  const hasNewUnit =
    !isService && stored?.item_type === 'product' && unitId !== valuesOf(stored).inventory_unit_id;
  const mayBeWeighed = !unit || unit.family === 'weight';
  const unitNote = [t('modals.product.unitNote'), mayBeWeighed && t('measurementUnits.weightNote')];

  return (
    <FormDialog
      {...dialog}
      record={dialog.record && combineQueries(dialog.record, stock)}
      title={t(props.id ? 'modals.product.editing' : 'modals.product.creating')}
      note={t('modals.product.note')}
    >
      <FormHead title={t('modals.product.basics')} note={t('modals.product.basicsNote')} />
      <div className="whole field">
        <RadioGroup
          label={t('modals.product.type')}
          value={kind}
          onChoose={chooseKind}
          options={[
            { value: 'product', text: t('modals.product.physical') },
            { value: 'service', text: t('modals.product.service'), disabled: stock.data === true },
          ]}
        />
        {stock.data && <p className="note">{t('modals.product.inStock')}</p>}
      </div>
      <TextField
        isWhole
        {...fieldTexts(t, isService ? 'modals.product.serviceName' : 'modals.product.productName', '*')}
        maxLength={200}
        {...field('name', required)}
      />
      <TextField {...fieldTexts(t, 'modals.product.sku')} maxLength={50} {...field('sku')} />
      <SelectField label={t('modals.product.category')} {...form.register('category_id')} value={categoryId}>
        <option value="">{t('modals.product.noCategory')}</option>
        <Options of={categories.map(({ category_id, name }) => [category_id, name])} />
      </SelectField>
      <SelectField
        isWhole
        label={t(isService ? 'modals.product.serviceUnit' : 'modals.product.unit')}
        note={isService ? t('modals.product.serviceUnitNote') : unitNote.filter(Boolean).join(' ')}
        {...form.register('inventory_unit_id')}
        value={unitId}
      >
        <option value="">{t('modals.product.noUnit')}</option>
        <Options of={units.map(({ unit_id, name, symbol }) => [unit_id, `${name} (${symbol})`])} />
      </SelectField>
      {hasNewUnit && <Notice tone="warn">{t('modals.product.notConverted')}</Notice>}
      <ProductPriceFields form={form} stored={stored} unit={unit} units={units} />
      <TextArea
        label={t('modals.product.notes')}
        placeholder={t('modals.product.descriptionPlaceholder')}
        rows={2}
        {...form.register('description')}
      />
      <ProductImageField image={image} onChange={picked => form.setValue('image', picked)} />
    </FormDialog>
  );
}
