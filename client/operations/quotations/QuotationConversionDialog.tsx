import { useState } from 'react';
import type {
  convertToSale,
  findTerminalForCreditSale,
} from '../../../server/services/sales/quotationService.ts';
import type { Location } from '../../catalog/catalogTypes.ts';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries, useRecord } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { PaymentMethod, Terminal } from '../terminalTypes.ts';
import type { Quotation } from './quotationTypes.ts';

const PATH = '/quotations';

/** Converts a quotation into a sale. Its place determines the stock, and who may sell on credit. */
export function QuotationConversionDialog({ id, onClose }: { id: number; onClose: () => void }) {
  const { t } = useTexts();
  const money = useMoney();
  const quotation = useRecord<Quotation>(PATH, id);
  const possible = useApiQuery<ResponseData<typeof findTerminalForCreditSale>>(`${PATH}/${id}/place`);
  const locations = useChoices<Location>('/locations');
  const terminals = useChoices<Terminal>('/pos-terminals');
  const maySeeMethods = usePermissions().hasPermission('paymentMethods', 'read');
  const methods = useChoices<PaymentMethod>('/payment-methods', { enabled: maySeeMethods });
  const [method, setMethod] = useState<number>();
  const [place, setPlace] = useState<{ location?: number; terminal?: number }>({});

  const terminalsAt = (location?: number) =>
    terminals.data?.filter(({ location_id }) => location_id === location) ?? [];
  const defaultLocation =
    locations.data?.find(({ location_id }) => terminalsAt(location_id).length > 0) ?? locations.data?.[0];
  const location_id = place.location ?? possible.data?.location_id ?? defaultLocation?.location_id;
  const terminalsHere = terminalsAt(location_id);
  const chosen = place.terminal ?? possible.data?.terminal_id;
  const { terminal_id } =
    terminalsHere.find(terminal => terminal.terminal_id === chosen) ?? terminalsHere[0] ?? {};
  /** Undefined for a sale on credit. Without a terminal, no register can receive a payment. */
  const payment_method_id = terminal_id && method;

  const conversion = useOutboxMutation<void, ResponseData<typeof convertToSale>>({
    change: () => ({
      method: 'POST',
      path: `${PATH}/${id}/convert-to-sale`,
      body: {
        ...{ location_id, terminal_id },
        ...(payment_method_id && { payment_method_id, payment_status: 'PAID' }),
      },
    }),
    title: `${t('quotations.convert')}: ${quotation.data?.quotation_number} · ${money(quotation.data?.total_amount)}`,
    done: t('quotations.converted'),
    doneNote: ({ sale }) => t('quotations.convertedNote', { invoice: sale.invoice_number }),
    failed: t('quotations.notConverted'),
    onDone: onClose,
  });

  const { quotation_number, total_amount, status, items = [], is_client_gone } = quotation.data ?? {};
  const amounts = quotation.data ? [quotation.data, ...items] : [];
  const deletedItems = items
    .filter(item => item.is_gone)
    .map(({ product, description }) => product?.name ?? description);
  const isConverted = status === 'converted';
  const refusalReasons = [
    isConverted && t('quotations.isConverted'),
    is_client_gone && t('quotations.hasNoClient'),
    amounts.some(({ discount, tax }) => discount < 0 || tax < 0) && t('quotations.hasNegative'),
    deletedItems.length > 0 && t('quotations.hasGone', { names: deletedItems.join(', ') }),
  ].filter(text => typeof text === 'string');
  return (
    <FormDialog
      title={t('quotations.convert')}
      submit={t('quotations.doConvert')}
      record={combineQueries(quotation, possible, locations, terminals, maySeeMethods && methods)}
      isReady={location_id !== undefined && refusalReasons.length === 0}
      saving={conversion}
      onSubmit={() => conversion.mutate()}
      onClose={onClose}
    >
      <div className="whole">
        <strong>
          {quotation_number} · {money(total_amount)}
        </strong>
        <p className="note">{t(payment_method_id ? 'quotations.paidNote' : 'quotations.convertNote')}</p>
      </div>
      {refusalReasons.map(text => (
        <Notice key={text} tone={isConverted ? 'warn' : 'bad'}>
          {text}
        </Notice>
      ))}
      <SelectField
        isWhole
        label={t('quotations.location')}
        value={location_id}
        onChange={({ target }) => setPlace({ location: Number(target.value) })}
      >
        {location_id === undefined && <option value="">{t('quotations.chooseLocation')}</option>}
        <Options of={locations.data?.map(({ location_id, name }) => [location_id, name])} />
      </SelectField>
      <SelectField
        isWhole
        label={t('quotations.terminal')}
        {...(terminalsHere.length === 0 && { disabled: true, note: t('quotations.noTerminalNote') })}
        value={terminal_id}
        onChange={({ target }) => setPlace({ ...place, terminal: Number(target.value) })}
      >
        {terminalsHere.length === 0 && <option value="">{t('quotations.noTerminal')}</option>}
        <Options of={terminalsHere.map(({ terminal_id, terminal_name }) => [terminal_id, terminal_name])} />
      </SelectField>
      <SelectField
        isWhole
        label={t('quotations.payment')}
        disabled={terminalsHere.length === 0}
        value={payment_method_id ?? ''}
        onChange={({ target }) => setMethod(Number(target.value) || undefined)}
      >
        <option value="">{t('quotations.onCredit')}</option>
        <Options of={methods.data?.map(({ payment_method_id, name }) => [payment_method_id, name])} />
      </SelectField>
    </FormDialog>
  );
}
