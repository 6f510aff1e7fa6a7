import { Star, Trash2 } from 'lucide-react';
import type { UseFormReturn } from 'react-hook-form';
import { useChoices } from '../../shell/records/choices.ts';
import type { MeasurementUnit } from '../../shell/records/records.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { Switch } from '../../shell/ui/Choices.tsx';
import { AmountField, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { readAmount, readQuantity, writeQuantity } from '../../shell/values/amounts.ts';
import type { PresentationValues } from './presentationForm.ts';

interface PresentationFieldsProps {
  form: UseFormReturn<{ presentations: PresentationValues[] }>;
  index: number;
  onMakeMain: () => void;
  onRemove: () => void;
}

/** One of the ways in which a product is sold. */
export function PresentationFields({ form, index, onMakeMain, onRemove }: PresentationFieldsProps) {
  const { t } = useTexts();
  const units = useChoices<MeasurementUnit>('/measurement-units');
  const row = `presentations.${index}` as const;
  const values = form.watch(row);
  const errors = form.formState.errors.presentations?.[index];
  const isBulk = values.allows_decimal_quantity === true;
  const isOnly = form.watch('presentations').length === 1;

  /** A unit knows whether its quantities have decimals, and how fine they are. */
  const followUnit = (id: string) => {
    const unit = units.data?.find(({ unit_id }) => String(unit_id) === id);
    if (!unit) return;
    form.setValue(`${row}.allows_decimal_quantity`, unit.allows_decimals);
    form.setValue(`${row}.quantity_step`, writeQuantity(unit.quantity_step || 1));
  };
  const isPositive = (text: string) => {
    const quantity = readQuantity(text || '0');
    if (quantity === undefined) return t('presentations.notNumber');
    return quantity > 0 || t('presentations.notPositive');
  };

  return (
    <section className="form form-part">
      <FormHead
        title={
          <>
            {t('presentations.option', { number: index + 1 })}{' '}
            <Badge>{t(isBulk ? 'presentations.bulk' : 'presentations.fixed')}</Badge>{' '}
            {values.is_default && <Badge tone="brand">{t('presentations.main')}</Badge>}
          </>
        }
      >
        {!values.is_default && (
          <Button kind="quiet" icon={Star} onClick={onMakeMain}>
            {t('presentations.makeMain')}
          </Button>
        )}
        <IconButton icon={Trash2} label={t('presentations.remove')} disabled={isOnly} onClick={onRemove} />
      </FormHead>
      <TextField
        label={t('presentations.name')}
        placeholder={t('presentations.namePlaceholder')}
        maxLength={100}
        error={errors?.name?.message}
        {...form.register(`${row}.name`, {
          validate: text => text.trim() !== '' || t('presentations.nameRequired'),
        })}
      />
      <AmountField
        label={t('presentations.price')}
        error={errors?.sale_price?.message}
        {...form.register(`${row}.sale_price`, {
          validate: text => readAmount(text) !== undefined || t('controls.badAmount'),
        })}
      />
      <TextField
        className="number"
        inputMode="decimal"
        autoComplete="off"
        label={t('presentations.equivalence')}
        placeholder="1"
        note={t('presentations.equivalenceNote')}
        error={errors?.equivalence_units?.message}
        {...form.register(`${row}.equivalence_units`, { validate: isPositive })}
      />
      <TextField
        className="number"
        inputMode="decimal"
        autoComplete="off"
        label={t('presentations.step')}
        placeholder={isBulk ? '0,001' : '1'}
        error={errors?.quantity_step?.message}
        {...form.register(`${row}.quantity_step`, { validate: text => text === '' || isPositive(text) })}
      />
      <SelectField
        label={t('presentations.unit')}
        {...form.register(`${row}.presentation_unit_id`, {
          onChange: ({ target }) => followUnit(target.value),
        })}
        value={values.presentation_unit_id}
      >
        <option value="">{t('presentations.noUnit')}</option>
        {units.data?.map(({ unit_id, name, symbol }) => (
          <option key={unit_id} value={unit_id}>
            {name} ({symbol})
          </option>
        ))}
      </SelectField>
      <TextField
        label={t('presentations.barcode')}
        placeholder={t('presentations.barcodePlaceholder')}
        maxLength={100}
        {...form.register(`${row}.barcode`)}
      />
      <div className="whole">
        <Switch
          label={t('presentations.active')}
          note={values.is_active ? undefined : t('presentations.inactiveNote')}
          {...form.register(`${row}.is_active`)}
        />
      </div>
    </section>
  );
}
