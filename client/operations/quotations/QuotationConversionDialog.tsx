import { useState } from 'react';
import type { convertToSale } from '../../../server/services/sales/quotationService.ts';
import type { Location } from '../../catalog/records.ts';
import { toastService } from '../../shell/notifications.ts';
import { refresh, useChange } from '../../shell/records/changes.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { together, useRecord } from '../../shell/records/lists.ts';
import type { Answer } from '../../shell/records/served.ts';
import { request } from '../../shell/session/api.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SelectField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { Quotation, Terminal } from '../records.ts';

const PATH = '/quotations';

/** Sells what was offered. Where that happens decides whose stock is taken, and who may lend. */
export function QuotationConversionDialog({ id, onClose }: { id: number; onClose: () => void }) {
  const { t } = useTexts();
  const money = useMoney();
  const quotation = useRecord<Quotation>(PATH, id);
  const locations = useChoices<Location>('/locations');
  const terminals = useChoices<Terminal>('/pos-terminals');
  const [place, setPlace] = useState<{ location?: number; terminal?: number }>({});

  const terminalsAt = (location?: number) =>
    terminals.data?.filter(({ location_id }) => location_id === location) ?? [];
  const usual =
    locations.data?.find(({ location_id }) => terminalsAt(location_id).length > 0) ?? locations.data?.[0];
  const location_id = place.location ?? usual?.location_id;
  const here = terminalsAt(location_id);
  const { terminal_id } = here.find(terminal => terminal.terminal_id === place.terminal) ?? here[0] ?? {};

  const conversion = useChange<void, Answer<typeof convertToSale>>({
    change: (_, request_id) =>
      request(`${PATH}/${id}/convert-to-sale`, {
        method: 'POST',
        body: { location_id, terminal_id, request_id },
      }),
    refreshes: [
      PATH,
      '/pos-sales',
      '/credit-accounts',
      '/products',
      '/stockMovements',
      '/reserved-quantities',
    ],
    done: t('quotations.converted'),
    doneNote: ({ sale }) => t('quotations.convertedNote', { invoice: sale.invoice_number }),
    failed: t('quotations.notConverted'),
    onRefused: (reason, status) => {
      // Somebody else may have converted it, or this very request whose answer was lost.
      refresh(PATH);
      if (status) return false;
      toastService.error(t('sale.unknown'), reason);
      return true;
    },
    onDone: onClose,
  });

  const { quotation_number, total_amount, status, items = [] } = quotation.data ?? {};
  const gone = items
    .filter(item => item.is_gone)
    .map(({ product, description }) => product?.name ?? description);
  const isConverted = status === 'converted';
  return (
    <FormDialog
      title={t('quotations.convert')}
      submit={t('quotations.doConvert')}
      record={together(quotation, locations, terminals)}
      isReady={location_id !== undefined && !isConverted && gone.length === 0}
      isBusy={conversion.isPending}
      onSubmit={() => conversion.mutate()}
      onClose={onClose}
    >
      <div className="whole">
        <strong>
          {quotation_number} · {money(total_amount)}
        </strong>
        <p className="note">{t('quotations.convertNote')}</p>
      </div>
      {isConverted && (
        <div className="whole">
          <Notice tone="warn">{t('quotations.isConverted')}</Notice>
        </div>
      )}
      {gone.length > 0 && (
        <div className="whole">
          <Notice tone="bad">{t('quotations.hasGone', { names: gone.join(', ') })}</Notice>
        </div>
      )}
      <SelectField
        isWhole
        label={t('quotations.location')}
        value={location_id}
        onChange={({ target }) => setPlace({ location: Number(target.value) })}
      >
        {location_id === undefined && <option value="">{t('quotations.chooseLocation')}</option>}
        {locations.data?.map(({ location_id, name }) => (
          <option key={location_id} value={location_id}>
            {name}
          </option>
        ))}
      </SelectField>
      <SelectField
        isWhole
        label={t('quotations.terminal')}
        {...(here.length === 0 && { disabled: true, note: t('quotations.noTerminalNote') })}
        value={terminal_id}
        onChange={({ target }) => setPlace({ ...place, terminal: Number(target.value) })}
      >
        {here.length === 0 && <option value="">{t('quotations.noTerminal')}</option>}
        {here.map(({ terminal_id, terminal_name }) => (
          <option key={terminal_id} value={terminal_id}>
            {terminal_name}
          </option>
        ))}
      </SelectField>
    </FormDialog>
  );
}
