/*
 * Shows the quotations with their figures, a search and a status filter, and opens the dialogs to
 * edit, convert or remove one. The add button and the row actions only record what is to be
 * opened; the dialogs are drawn from that state, and closing them clears it. The user's rights
 * decide which actions are offered, and the note of the list names what is lacking.
 */
import { FileText } from 'lucide-react';
import { useState } from 'react';
import { useList } from '../../shell/records/lists.ts';
import { RecordRemoval } from '../../shell/records/RecordRemoval.tsx';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { Options } from '../../shell/ui/Field.tsx';
import { ListCard, SearchBox } from '../../shell/ui/ListCard.tsx';
import { AddButton } from '../../shell/ui/ResponsiveButton.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { QuotationConversionDialog } from './QuotationConversionDialog.tsx';
import { QuotationEditor } from './QuotationEditor.tsx';
import { QuotationFigures } from './QuotationFigures.tsx';
import { QUOTATION_STATUSES } from './quotationStatus.tsx';
import type { ListedQuotation } from './quotationTypes.ts';
import { type QuotationAction, useQuotationColumns } from './useQuotationColumns.tsx';

/**
 * Shared by the list and the removal, so that both address the same records.
 */
const PATH = '/quotations';

/** List of the quotations for clients. */
export default function QuotationsScreen() {
  const { t } = useTexts();
  const rights = useRights('quotations', { withCashiers: true, offers: ['clients', 'products'] });
  // Asks for the rights a second time without the lists that the form offers. If creating is
  // allowed here but not above, only the access to clients or products is lacking, and the note
  // can say so.
  const lacksListRights = useRights('quotations', { withCashiers: true }).create && !rights.create;
  const { hasPermission } = usePermissions();
  // The conversion dialog has the user settle a place of sale, so the right to convert is of use
  // only together with the right to read locations and terminals.
  const seesPlaces = hasPermission('locations', 'read') && hasPermission('posTerminals', 'read');
  const mayConvert = seesPlaces && hasPermission('quotations', 'convert');
  // Checks that do not apply leave false, which the filter removes. If nothing is left, the joined
  // text is empty and the general note is shown instead.
  const missingRights = [
    lacksListRights && t('quotations.lacksLists'),
    !mayConvert && t('quotations.lacksConversion'),
  ].filter(Boolean);
  // Empty means all statuses and matches the value of the first option in the filter.
  const [status, setStatus] = useState('');
  // A single state for all dialogs, so that no two can be open at once. The action 'edit' without
  // a row creates a new quotation, while 'convert' and 'remove' open nothing without one.
  const [open, setOpen] = useState<{ action: QuotationAction; row?: ListedQuotation }>();
  const close = () => setOpen(undefined);
  // The status is a parameter of the request, so the filter applies to the list itself and not
  // just to the rows already loaded.
  const list = useList<ListedQuotation>(PATH, { parameters: { sortBy: 'quotation_id', status } });

  // False without the right to create. The button appears again in the empty table, but only if no
  // search or filter narrows the list, because otherwise quotations may exist that are merely
  // hidden.
  const addButton = rights.create && (
    <AddButton label={t('quotations.new')} onClick={() => setOpen({ action: 'edit' })} />
  );
  return (
    <>
      <QuotationFigures quotations={list.rows} />
      <ListCard
        title={t('quotations.title')}
        note={missingRights.join(' ') || t('quotations.note')}
        noun="quotations"
        list={list}
        action={addButton}
        tools={
          <>
            <SearchBox search={list.search} label={t('quotations.search')} />
            <select
              className="input"
              aria-label={t('quotations.status')}
              value={status}
              onChange={event => setStatus(event.target.value)}
            >
              <option value="">{t('quotations.allStatuses')}</option>
              <Options of={QUOTATION_STATUSES.map(each => [each, t(`quotations.statuses.${each}`)])} />
            </select>
          </>
        }
      >
        <DataTable
          query={list.rows}
          columns={useQuotationColumns({ ...rights, convert: mayConvert }, (action, row) =>
            setOpen({ action, row }),
          )}
          keyOf={({ quotation_id }) => quotation_id}
          empty={
            <Empty icon={FileText} title={t('quotations.empty')} action={!list.isNarrowed && addButton}>
              {!list.isNarrowed && rights.create && t('quotations.emptyNote')}
            </Empty>
          }
        />
        {open?.action === 'edit' && <QuotationEditor id={open.row?.quotation_id} onClose={close} />}
        {open?.action === 'convert' && open.row && (
          <QuotationConversionDialog id={open.row.quotation_id} onClose={close} />
        )}
        {open?.action === 'remove' && open.row && (
          <RecordRemoval
            path={PATH}
            id={open.row.quotation_id}
            name={open.row.quotation_number}
            texts={{
              remove: t('quotations.remove'),
              removeNote: number => t('quotations.removeNote', { number }),
              removed: t('quotations.removed'),
              removedNote: t('quotations.removedNote', { number: open.row.quotation_number }),
              notRemoved: t('quotations.notRemoved'),
            }}
            onClose={close}
          />
        )}
      </ListCard>
    </>
  );
}
