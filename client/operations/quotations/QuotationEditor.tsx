import { useForm } from 'react-hook-form';
import { Link } from 'react-router';
import type { Contact, ProductChoice } from '../../catalog/records.ts';
import { toastService } from '../../shell/notifications.ts';
import { useChange } from '../../shell/records/changes.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { together, useRecord } from '../../shell/records/lists.ts';
import { fieldsOf } from '../../shell/records/rules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DateField } from '../../shell/ui/DateField.tsx';
import { Options, SelectField, TextArea } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { Quotation } from '../records.ts';
import { QuotationClientField } from './QuotationClientField.tsx';
import { QuotationLines } from './QuotationLines.tsx';
import { QuotationSummary } from './QuotationSummary.tsx';
import {
  isBlank,
  newQuotationForm,
  type QuotationForm,
  quotationOf,
  toQuotationForm,
} from './quotationForm.ts';
import { EDITABLE_STATUSES } from './quotationStatus.tsx';
import './quotations.css';

const PATH = '/quotations';

/** A new offer, or one that is changed before it becomes a sale. */
export function QuotationEditor({ id, onClose }: { id?: number | undefined; onClose: () => void }) {
  const { t } = useTexts();
  const quotation = useRecord<Quotation>(PATH, id);
  const clients = useChoices<Contact>('/clients');
  const products = useChoices<ProductChoice>('/products');
  const form = useForm<QuotationForm>({
    defaultValues: newQuotationForm,
    ...(quotation.data && { values: toQuotationForm(quotation.data) }),
  });
  const title = t(id ? 'quotations.edit' : 'quotations.new');
  const saving = useChange<QuotationForm>({
    change: values => {
      const body = quotationOf(values);
      return id ? { method: 'PUT', path: `${PATH}/${id}`, body } : { method: 'POST', path: PATH, body };
    },
    title: [title, quotation.data?.quotation_number].filter(Boolean).join(' '),
    done: t('quotations.saved'),
    failed: t('quotations.notSaved'),
    onDone: onClose,
  });
  const save = (values: QuotationForm) =>
    values.items.every(isBlank)
      ? toastService.error(t('quotations.noLines'), t('quotations.noLinesNote'))
      : saving.mutate(values);

  return (
    <FormDialog
      className="quotation"
      title={title}
      submit={t('quotations.save')}
      record={together(clients, products, ...(id ? [quotation] : []))}
      isReady={products.data?.length !== 0}
      saving={saving}
      onSubmit={form.handleSubmit(save)}
      onClose={onClose}
    >
      {products.data?.length === 0 && <Lacking what="products" />}
      {clients.data?.length === 0 && <Lacking what="clients" />}
      <QuotationClientField form={form} clients={clients.data} stored={quotation.data} />
      <DateField label={t('quotations.validUntil')} field={rule => fieldsOf(form)('valid_until', rule)} />
      <SelectField label={t('quotations.status')} {...form.register('status')}>
        <Options of={EDITABLE_STATUSES.map(status => [status, t(`quotations.statuses.${status}`)])} />
      </SelectField>
      <QuotationLines form={form} products={products.data ?? []} />
      <TextArea isWhole={false} label={t('quotations.notes')} {...form.register('notes')} />
      <TextArea isWhole={false} label={t('quotations.terms')} {...form.register('terms')} />
      <QuotationSummary form={form} />
    </FormDialog>
  );
}

/** Says what the shop has none of yet, and leads to where it is added. */
function Lacking({ what }: { what: 'clients' | 'products' }) {
  const { t } = useTexts();
  return (
    <Notice tone="brand">
      {t(`quotations.lacking.${what}`)} <Link to={`/${what}`}>{t(`navigation.${what}`)}</Link>
    </Notice>
  );
}
