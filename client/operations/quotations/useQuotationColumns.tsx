/*
 * Builds the column definitions of the quotations table from the texts, the money format and the
 * rights of the user. The cells only turn a row into something to show. The actions change nothing
 * themselves: they hand the chosen action and its row to `onChoose`, and the caller decides what
 * follows.
 */
import { ArrowRightLeft, Pencil, Trash2 } from 'lucide-react';
import { clientLabel } from '../../catalog/clientLabel.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import type { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { RowActions } from '../../shell/ui/RowActions.tsx';
import { formatValidity } from './quotationForm.ts';
import { QuotationBadge } from './quotationStatus.tsx';
import type { ListedQuotation } from './quotationTypes.ts';

export type QuotationAction = 'edit' | 'convert' | 'remove';

/** Columns of the quotations, with actions for those that are not converted yet. */
export function useQuotationColumns(
  rights: ReturnType<typeof useRights> & { convert: boolean },
  onChoose: (action: QuotationAction, row: ListedQuotation) => void,
): (Column<ListedQuotation> | false)[] {
  const { t, language } = useTexts();
  const money = useMoney();
  const clientOf = ({ client }: ListedQuotation) =>
    client ? clientLabel(client) : t('quotations.finalConsumer');
  // Each missing right leaves `false` in its position, so the list has three entries whatever the
  // rights are.
  const actionsOf = (row: ListedQuotation) => {
    // Curried: `choose('edit')` runs while rendering and only returns the handler; `onChoose` is
    // called when the action is chosen.
    const choose = (action: QuotationAction) => () => onChoose(action, row);
    return [
      rights.convert && { icon: ArrowRightLeft, label: t('quotations.convert'), onChoose: choose('convert') },
      rights.update && { icon: Pencil, label: t('common.edit'), onChoose: choose('edit') },
      rights.delete && { icon: Trash2, label: t('common.delete'), onChoose: choose('remove') },
    ];
  };
  return [
    {
      title: t('quotations.number'),
      place: 'item-cell',
      cell: row => (
        <>
          <strong>{row.quotation_number}</strong>
          <p className="phone-only">{clientOf(row)}</p>
          <p className="note">{t('quotations.lines', { count: row.items.length })}</p>
        </>
      ),
    },
    { title: t('quotations.client'), text: 'name', cell: clientOf },
    {
      title: t('quotations.status'),
      place: 'detail',
      cell: ({ status }) => <QuotationBadge status={status} />,
    },
    {
      title: t('quotations.validity'),
      // A nullish result of the formatting is replaced by the text for a missing date, so the cell
      // does not stay blank.
      cell: ({ valid_until }) => formatValidity(valid_until, language) ?? t('quotations.noDate'),
    },
    {
      title: t('quotations.total'),
      place: 'figure',
      isAmount: true,
      cell: ({ total_amount }) => money(total_amount),
    },
    (rights.convert || rights.update || rights.delete) && {
      title: t('common.actions'),
      place: 'row-actions',
      // A converted quotation gives `false`, which leaves its cell empty while the column stays
      // for the other rows.
      cell: row => row.status !== 'converted' && <RowActions actions={actionsOf(row)} />,
    },
  ];
}
