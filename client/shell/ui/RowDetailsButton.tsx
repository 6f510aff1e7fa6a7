import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { classes } from './classes.ts';
import type { Column } from './DataTable.tsx';
import { DetailsList } from './DetailsList.tsx';
import { Dialog } from './Dialog.tsx';
import './wholeRow.css';

interface WholeRowProps<Row> {
  row: Row;
  columns: readonly Column<Row>[];
}

/** Transparent button over a row whose columns do not all fit into the window. It opens a dialog with all of them. */
export function RowDetailsButton<Row>({ row, columns }: WholeRowProps<Row>) {
  const { t } = useTexts();
  const [isOpen, setOpen] = useState(false);
  const readDetails = () =>
    columns
      .filter(({ place }) => place !== 'row-actions')
      .map(({ title, cell }) => [title, cell(row)] as const);
  return (
    <>
      <button
        type="button"
        className={classes('whole-row', columns.some(({ isSpare }) => isSpare) && 'has-spare')}
        aria-label={t('common.view')}
        onClick={() => setOpen(true)}
      >
        <ChevronRight aria-hidden className="small" />
      </button>
      {isOpen && (
        <Dialog title={t('controls.wholeRow')} onClose={() => setOpen(false)}>
          <DetailsList details={readDetails()} />
        </Dialog>
      )}
    </>
  );
}
