import { useQuery } from '@tanstack/react-query';
import { Plus, Trash2 } from 'lucide-react';
import { useFieldArray, useForm } from 'react-hook-form';
import { readAmount, writeAmount } from '../shell/amounts.ts';
import { request } from '../shell/api.ts';
import { useChange } from '../shell/lists.ts';
import type { MeasurementUnit, Presentation, Product } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button, IconButton } from '../shell/ui/Button.tsx';
import { Switch } from '../shell/ui/Choices.tsx';
import { AmountField, SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { Badge } from '../shell/ui/Signs.tsx';

const PATH = '/product-presentations';

interface Row {
  presentation_id?: number;
  name: string;
  presentation_unit_id: string;
  equivalence_units: string;
  sale_price: string;
  barcode: string;
  is_active: boolean;
}

const NEW: Row = {
  name: '',
  presentation_unit_id: '',
  equivalence_units: '1',
  sale_price: '',
  barcode: '',
  is_active: true,
};

const rowOf = (presentation: Presentation): Row => ({
  presentation_id: presentation.presentation_id,
  name: presentation.name,
  presentation_unit_id: String(presentation.presentation_unit_id ?? ''),
  equivalence_units: String(presentation.equivalence_units),
  sale_price: writeAmount(presentation.sale_price),
  barcode: presentation.barcode ?? '',
  is_active: presentation.is_active,
});

const quantityOf = (text: string) => Number(text.trim().replace(',', '.') || Number.NaN);

/** All ways in which a product is sold; they are stored together. The first one is the main one. */
export function ProductPresentationsModal({ product, onClose }: { product: Product; onClose: () => void }) {
  const { t } = useTexts();
  const { product_id, name } = product;
  const stored = useQuery({
    queryKey: [PATH, product_id],
    queryFn: async () => (await request<Presentation[]>(`${PATH}/by-product/${product_id}`)).data,
    gcTime: 0,
  });
  const units = useQuery({
    queryKey: ['/measurement-units', 'choices'],
    queryFn: async () => (await request<MeasurementUnit[]>('/measurement-units')).data,
    staleTime: 300_000,
  });
  const form = useForm({
    defaultValues: { rows: [NEW] },
    ...(stored.data?.length && { values: { rows: stored.data.map(rowOf) } }),
  });
  const rows = useFieldArray({ control: form.control, name: 'rows' });
  const saving = useChange<{ rows: Row[] }>({
    change: values => {
      const presentations = values.rows.map((row, index) => {
        const unit = units.data?.find(({ unit_id }) => String(unit_id) === row.presentation_unit_id);
        return {
          ...row,
          presentation_unit_id: unit?.unit_id ?? null,
          equivalence_units: quantityOf(row.equivalence_units),
          sale_price: readAmount(row.sale_price),
          barcode: row.barcode.trim() || null,
          is_default: index === 0,
          allows_decimal_quantity: unit?.allows_decimals ?? null,
          quantity_step: unit?.quantity_step ?? null,
        };
      });
      return request(`${PATH}/bulk`, { method: 'PUT', body: { product_id, presentations } });
    },
    refreshes: [PATH, '/products'],
    done: t('presentations.saved'),
    onDone: onClose,
  });

  return (
    <FormDialog
      title={t('presentations.title', { name })}
      note={t('presentations.note')}
      submit={t('presentations.save')}
      record={stored}
      isBusy={saving.isPending}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      {rows.fields.map((field, index) => {
        const errors = form.formState.errors.rows?.[index];
        const unit = `rows.${index}.presentation_unit_id` as const;
        return (
          <section key={field.id} className="register">
            <header>
              <h3>
                {t('presentations.option', { number: index + 1 })}{' '}
                {index === 0 && <Badge tone="brand">{t('presentations.main')}</Badge>}
              </h3>
              {index > 0 && (
                <Button kind="quiet" onClick={() => rows.move(index, 0)}>
                  {t('presentations.makeMain')}
                </Button>
              )}
              {rows.fields.length > 1 && (
                <IconButton icon={Trash2} label={t('common.delete')} onClick={() => rows.remove(index)} />
              )}
            </header>
            <div className="form">
              <TextField
                label={t('presentations.name')}
                placeholder={t('presentations.namePlaceholder')}
                maxLength={100}
                error={errors?.name?.message}
                {...form.register(`rows.${index}.name`, {
                  validate: text => text.trim() !== '' || t('controls.required'),
                })}
              />
              <AmountField
                label={t('products.sellingPrice')}
                error={errors?.sale_price?.message}
                {...form.register(`rows.${index}.sale_price`, {
                  validate: text => readAmount(text) !== undefined || t('controls.badAmount'),
                })}
              />
              <TextField
                className="number"
                inputMode="decimal"
                label={t('presentations.equivalence')}
                note={t('presentations.equivalenceNote')}
                error={errors?.equivalence_units?.message}
                {...form.register(`rows.${index}.equivalence_units`, {
                  validate: text => quantityOf(text) > 0 || t('controls.badQuantity'),
                })}
              />
              <SelectField label={t('presentations.unit')} {...form.register(unit)} value={form.watch(unit)}>
                <option value="">{t('presentations.noUnit')}</option>
                {units.data?.map(({ unit_id, name, symbol }) => (
                  <option key={unit_id} value={unit_id}>
                    {name} ({symbol})
                  </option>
                ))}
              </SelectField>
              <TextField
                label={t('presentations.barcode')}
                maxLength={100}
                {...form.register(`rows.${index}.barcode`)}
              />
              <Switch label={t('presentations.active')} {...form.register(`rows.${index}.is_active`)} />
            </div>
          </section>
        );
      })}
      <Button icon={Plus} className="whole" onClick={() => rows.append(NEW)}>
        {t('presentations.add')}
      </Button>
    </FormDialog>
  );
}
