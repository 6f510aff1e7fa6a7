/*
 * Loads one quotation, lets the user settle the place of sale and the payment, and posts the
 * conversion. The place comes from useSalePlace and limits which payments are possible; the
 * request body is then built from both, together with the loaded version. The dialog counts as
 * ready only with a place, a decided payment and no reason for refusal.
 */
import { useState } from 'react';
import type { convertToSale } from '../../../server/services/sales/quotationService.ts';
import { clientLabel } from '../../catalog/clientLabel.ts';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { useApiSnapshot } from '../../shell/records/useSnapshot.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { PaymentMethod } from '../terminalTypes.ts';
import type { Quotation } from './quotationTypes.ts';
import { useSalePlace } from './useSalePlace.tsx';

/** Option of the payment field for a sale that is paid later. The others are keys of payment methods. */
const ON_CREDIT = 'credit';

/** Converts a quotation into a sale. Its place determines the stock, and who may sell on credit. */
export function QuotationConversionDialog({ id, onClose }: { id: number; onClose: () => void }) {
  const { t } = useTexts();
  const money = useMoney();
  const path = `/quotations/${id}`;
  const quotation = useApiSnapshot<Quotation>(path);
  const { reading, place, fields } = useSalePlace(path);
  // Without this right the payment methods are not requested, and the same flag leaves their query
  // out of the state that the dialog waits for.
  const maySeeMethods = usePermissions().hasPermission('paymentMethods', 'read');
  const methods = useChoices<PaymentMethod>('/payment-methods', { enabled: maySeeMethods });
  // Holds the value of the chosen option: 'credit' or the id of a payment method as text. It stays
  // when the place changes, so the code below checks it again before use.
  const [chosen, setChosen] = useState<string>();

  // The empty defaults keep the checks below working while the quotation is still loading.
  const { quotation_number, client, total_amount, status, items = [], is_client_gone } = quotation.data ?? {};
  /** Without a terminal, no register can receive a payment. */
  const hasRegister = Boolean(place?.terminal_id);
  // A payment method counts only while the place has a terminal, but credit counts at any place.
  // If '3' was chosen and the new place has no terminal, the payment falls back to credit for a
  // quotation with a client, and to undecided for one without.
  const possible = hasRegister || chosen === ON_CREDIT ? chosen : undefined;
  /** Undefined until the user has decided: on credit, a sale without a client is a debt without a debtor. */
  const payment = possible ?? (client ? ON_CREDIT : undefined);
  /** Undefined for a sale on credit. */
  const payment_method_id = Number(payment) || undefined;
  const conversion = useOutboxMutation<void, ResponseData<typeof convertToSale>>({
    // With method 3 the body carries payment_method_id 3 and the status 'PAID'. On credit,
    // Number('credit') is NaN and becomes undefined, and spreading that adds neither key.
    change: () => ({
      method: 'POST',
      path: `${path}/convert-to-sale`,
      body: {
        ...place,
        ...(payment_method_id && { payment_method_id, payment_status: 'PAID' }),
        // The server refuses the conversion if a colleague has changed the quotation.
        version: quotation.data?.version,
      },
    }),
    title: `${t('quotations.convert')}: ${quotation_number} · ${money(total_amount)}`,
    done: t('quotations.converted'),
    // The invoice number is known only from the response, so this note is a function and not a
    // finished text.
    doneNote: ({ sale }) => t('quotations.convertedNote', { invoice: sale.invoice_number }),
    failed: t('quotations.notConverted'),
    snapshot: quotation,
    onDone: onClose,
  });

  const { discount = 0, tax = 0 } = quotation.data ?? {};
  // One negative amount among these blocks the conversion, whether it belongs to the whole
  // quotation or to a single line. A line total of -5 is enough, even if the other lines outweigh
  // it.
  const amounts = [discount, tax, ...items.flatMap(item => [item.discount, item.tax, item.line_total])];
  const deletedItems = items
    .filter(item => item.is_gone)
    .map(({ product, description }) => product?.name ?? description);
  // Sets the tone of all notices at once, not only that of its own.
  const isConverted = status === 'converted';
  const noteOnPayment = payment_method_id ? 'quotations.paidNote' : 'quotations.convertNote';
  // Each check gives either its text or a value that is not a string, which the filter drops.
  // Several reasons can apply together, and all of them are shown.
  const refusalReasons = [
    isConverted && t('quotations.isConverted'),
    is_client_gone && t('quotations.hasNoClient'),
    amounts.some(amount => amount < 0) && t('quotations.hasNegative'),
    deletedItems.length > 0 && t('quotations.hasGone', { names: deletedItems.join(', ') }),
  ].filter(text => typeof text === 'string');
  // The payment field is locked only if there is a client but no register, because credit is then
  // the sole option and already selected. Without a client it stays open, since credit has to be
  // chosen on purpose.
  return (
    <FormDialog
      title={t('quotations.convert')}
      submit={t('quotations.doConvert')}
      record={combineQueries(quotation, reading, maySeeMethods && methods)}
      isReady={place !== undefined && payment !== undefined && refusalReasons.length === 0}
      saving={conversion}
      onSubmit={() => conversion.mutate()}
      onClose={onClose}
    >
      <div className="whole">
        <strong>
          {quotation_number} · {client ? clientLabel(client) : t('quotations.finalConsumer')} ·{' '}
          {money(total_amount)}
        </strong>
        <p className="note">{t(payment ? noteOnPayment : 'quotations.paymentNeeded')}</p>
      </div>
      {refusalReasons.map(text => (
        <Notice key={text} tone={isConverted ? 'warn' : 'bad'}>
          {text}
        </Notice>
      ))}
      {fields}
      <SelectField
        isWhole
        label={t('quotations.payment')}
        disabled={!hasRegister && Boolean(client)}
        value={payment ?? ''}
        onChange={({ target }) => setChosen(target.value)}
      >
        {!payment && <option value="">{t('quotations.choosePayment')}</option>}
        <option value={ON_CREDIT}>{t('quotations.onCredit')}</option>
        {hasRegister && (
          <Options of={methods.data?.map(({ payment_method_id, name }) => [payment_method_id, name])} />
        )}
      </SelectField>
    </FormDialog>
  );
}
