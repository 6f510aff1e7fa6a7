import { useQuery } from '@tanstack/react-query';
import { Plus } from 'lucide-react';
import { useFieldArray, useWatch } from 'react-hook-form';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useChoices, withStored } from '../../shell/records/choices.ts';
import { useStoredForm } from '../../shell/records/useStoredForm.ts';
import { request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Switch } from '../../shell/ui/Choices.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { MeasurementUnit, Presentation, Product } from '../catalogTypes.ts';
import { PresentationFields } from './PresentationFields.tsx';
import {
  isBulk,
  newPresentation,
  PRESENTATION_FIELD_GROUPS,
  type PresentationValues,
  type ProductWithPresentations,
  presentationBodyOf,
  valuesOf,
} from './presentationForm.ts';

const PATH = '/product-presentations';

interface ProductPresentationsModalProps {
  id: number;
  name: string;
  onClose: () => void;
}

/** Dialog for all presentations of a product, which are saved together. */
export function ProductPresentationsModal({ id, name, onClose }: ProductPresentationsModalProps) {
  const { t } = useTexts();
  const stored = useQuery({
    queryKey: [PATH, id],
    queryFn: async (): Promise<ProductWithPresentations> => {
      const [product, presentations] = await Promise.all([
        request<Product>(`/products/${id}`),
        request<Presentation[]>(`${PATH}/by-product/${id}`),
      ]);
      return { product: product.data, presentations: presentations.data };
    },
    // The dialog never opens with old data, into which the user would type.
    gcTime: 0,
  });
  const { product, presentations = [] } = stored.data ?? {};
  const { form, submit, withPreparation } = useStoredForm({
    stored,
    empty: { presentations: [] as PresentationValues[] },
    valuesOf,
    bodyOf: ({ presentations }) => ({ presentations: presentations.map(presentationBodyOf) }),
    groups: PRESENTATION_FIELD_GROUPS,
    sendsAllFields: true,
  });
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
    [product?.inventoryUnit, ...presentations.map(({ presentationUnit }) => presentationUnit)],
    'unit_id',
  );
  const missing = form.formState.errors.presentations?.root?.message;

  const saving = useOutboxMutation({
    change: (body: object) => ({
      method: 'PUT',
      path: `${PATH}/bulk`,
      body: { product_id: id, ...body },
      before: { address: `${PATH}/by-product/${id}`, data: stored.data?.presentations },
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
      title={t('presentations.title', { name: name || `#${id}` })}
      note={t('presentations.note')}
      submit={t(saving.isPending ? 'presentations.saving' : 'presentations.save')}
      record={stored}
      saving={withPreparation(saving)}
      onSubmit={submit(saving.mutate)}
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
          key={field.key ?? field.id}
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
