/*
 * Connects the quotation form with its dialog, for new and for stored quotations. Clients and
 * products are loaded beside the record, and the dialog gets the combined state of all three.
 * useRecordForm takes the conversions between record, form and request body, and returns the form
 * that the fields below share. Saving first passes a check for blank lines and only then reaches
 * the handler of the dialog.
 */
import { Link } from 'react-router';
import { totalsOf } from '../../../shared/amounts.ts';
import type { Contact, ProductChoice } from '../../catalog/catalogTypes.ts';
import { clientLabel } from '../../catalog/clientLabel.ts';
import { toastService } from '../../shell/notifications.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { useRecordForm } from '../../shell/records/useRecordForm.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DateField } from '../../shell/ui/DateField.tsx';
import { Options, SelectField, TextArea } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { QuotationClientField } from './QuotationClientField.tsx';
import { QuotationLines } from './QuotationLines.tsx';
import { QuotationSummary } from './QuotationSummary.tsx';
import {
  isBlank,
  itemsBodyOf,
  newQuotationForm,
  QUOTATION_FIELD_GROUPS,
  toQuotationForm,
} from './quotationForm.ts';
import { EDITABLE_STATUSES } from './quotationStatus.tsx';
import './quotations.css';

/** Dialog to create a quotation, or to edit it before it is converted into a sale. */
export function QuotationEditor({ id, onClose }: { id?: number | undefined; onClose: () => void }) {
  const { t } = useTexts();
  const money = useMoney();
  const clients = useChoices<Contact>('/clients');
  const products = useChoices<ProductChoice>('/products');
  // The id separates the two uses: without it the form starts from newQuotationForm, and with it
  // the stored quotation passes through toQuotationForm.
  const { form, field, dialog, stored } = useRecordForm({
    kind: {
      title: t(id ? 'quotations.edit' : 'quotations.new'),
      submit: t('quotations.save'),
      done: t('quotations.saved'),
      failed: t('quotations.notSaved'),
    },
    path: '/quotations',
    id,
    empty: newQuotationForm,
    valuesOf: toQuotationForm,
    bodyOf: itemsBodyOf,
    groups: QUOTATION_FIELD_GROUPS,
    // Builds the name by which the user recognises the quotation. One without a number is named by
    // its client and total instead.
    nameOf: ({ quotation_number, client_id, items, discount, tax }) => {
      if (quotation_number) return quotation_number;
      // The form keeps the id as text, so the numeric id is converted before comparing. An empty
      // client_id matches nobody, and the name then says final consumer.
      const client = clients.data?.find(each => String(each.client_id) === client_id);
      const { total_amount } = totalsOf(items, { discount, tax });
      return `${client ? clientLabel(client) : t('quotations.finalConsumer')} · ${money(total_amount)}`;
    },
    onClose,
  });
  // One line that is not blank is enough to go on. Blank lines are dropped from the request body,
  // so without this check a form with nothing but blank lines would send an empty list of items.
  // The preset quantity '1' does not make a line count as filled in.
  const save = () =>
    form.getValues('items').every(isBlank)
      ? toastService.error(t('quotations.noLines'), t('quotations.noLinesNote'))
      : dialog.onSubmit();

  // The props after the spread replace those of the dialog, so their order matters: placed before
  // it, onSubmit would be overwritten and the check for blank lines skipped. While products are
  // loading their length is undefined, so only a loaded, empty list makes the form not ready. An
  // empty list of clients merely shows a notice, because a quotation needs no client.
  return (
    <FormDialog
      className="quotation"
      {...dialog}
      record={combineQueries(clients, products, dialog.record)}
      isReady={products.data?.length !== 0}
      onSubmit={save}
    >
      {products.data?.length === 0 && <MissingRecordsNotice what="products" />}
      {clients.data?.length === 0 && <MissingRecordsNotice what="clients" />}
      <QuotationClientField form={form} clients={clients.data} stored={stored} />
      <DateField label={t('quotations.validUntil')} field={rule => field('valid_until', rule)} />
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

/** Notice that the shop has no clients or products yet, with a link to add them. */
function MissingRecordsNotice({ what }: { what: 'clients' | 'products' }) {
  // The one word selects both texts and the route: 'clients' gives quotations.lacking.clients,
  // navigation.clients and the link /clients.
  const { t } = useTexts();
  return (
    <Notice tone="brand">
      {t(`quotations.lacking.${what}`)} <Link to={`/${what}`}>{t(`navigation.${what}`)}</Link>
    </Notice>
  );
}
