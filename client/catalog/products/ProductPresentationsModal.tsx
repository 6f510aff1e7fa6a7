import { Plus } from 'lucide-react';
import { useFieldArray, useWatch } from 'react-hook-form';
import { useChange } from '../../shell/records/changes.ts';
import { useChoices, withStored } from '../../shell/records/choices.ts';
import { useStoredForm } from '../../shell/records/storedForm.ts';
import { useReading } from '../../shell/records/useReading.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Switch } from '../../shell/ui/Choices.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { MeasurementUnit, Presentation, Product } from '../records.ts';
import { PresentationFields } from './PresentationFields.tsx';
import {
  firstPresentation,
  isBulk,
  newPresentation,
  type PresentationValues,
  presentationOf,
  toPresentationFormValue,
} from './presentationForm.ts';

const PATH = '/product-presentations';

interface Values {
  presentations: PresentationValues[];
}

/** All ways in which a product is sold. They are stored together. */
export function ProductPresentationsModal({ product, onClose }: { product: Product; onClose: () => void }) {
  const { t } = useTexts();
  const { product_id, name } = product;
  const stored = useReading<Presentation[]>([PATH, product_id], `${PATH}/by-product/${product_id}`, {
    gcTime: 0,
  });
  const form = useStoredForm<Values>(
    { presentations: [firstPresentation(product)] },
    stored.data?.length ? { presentations: stored.data.map(toPresentationFormValue) } : undefined,
  );
  const rows = useFieldArray({
    control: form.control,
    name: 'presentations',
    rules: { validate: list => list.length > 0 || t('presentations.needsOne') },
  });
  const hasBulk = useWatch({
    control: form.control,
    name: 'presentations',
    compute: presentations => presentations.some(isBulk),
  });
  const units = withStored(
    useChoices<MeasurementUnit>('/measurement-units').data,
    [product.inventoryUnit, ...(stored.data ?? []).map(({ presentationUnit }) => presentationUnit)],
    'unit_id',
  );
  const missing = form.formState.errors.presentations?.root?.message;

  const saving = useChange<Values>({
    change: values => ({
      method: 'PUT',
      path: `${PATH}/bulk`,
      body: { product_id, presentations: values.presentations.map(presentationOf) },
    }),
    title: t('presentations.title', { name }),
    done: t('presentations.saved'),
    failed: t('presentations.failed'),
    onDone: onClose,
  });

  const allowBulk = (isAllowed: boolean) =>
    isAllowed
      ? rows.append({
          ...newPresentation(product),
          name: t('presentations.bulk'),
          allows_decimal_quantity: true,
        })
      : rows.replace(form.getValues('presentations').filter(row => !isBulk(row)));
  const makeMain = (main: number) =>
    rows.fields.forEach((_, index) => {
      form.setValue(`presentations.${index}.is_default`, index === main);
    });

  return (
    <FormDialog
      title={t('presentations.title', { name: name || `#${product_id}` })}
      note={t('presentations.note')}
      submit={t(saving.isPending ? 'presentations.saving' : 'presentations.save')}
      record={stored}
      saving={saving}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <div className="whole">
        <Switch
          label={t('presentations.allowBulk')}
          note={`${t('presentations.allowBulkNote')} ${t('measurementUnits.weightNote')}`}
          checked={hasBulk}
          onChange={event => allowBulk(event.target.checked)}
        />
      </div>
      {rows.fields.map((field, index) => (
        <PresentationFields
          key={field.id}
          product={product}
          form={form}
          index={index}
          units={units}
          onMakeMain={() => makeMain(index)}
          onRemove={rows.fields.length > 1 ? () => rows.remove(index) : undefined}
        />
      ))}
      {missing && <Notice tone="bad">{missing}</Notice>}
      <Button icon={Plus} className="whole" onClick={() => rows.append(newPresentation(product))}>
        {t('presentations.add')}
      </Button>
    </FormDialog>
  );
}
