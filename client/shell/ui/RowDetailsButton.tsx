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
  /** Id of the element that names the row. */
  nameId: string;
}

/** Transparent button over a row whose columns or texts do not all fit. It opens a dialog with all of them. */
export function RowDetailsButton<Row>({ row, columns, nameId }: WholeRowProps<Row>) {
  const { t } = useTexts();
  const [isOpen, setOpen] = useState(false);
  const hasSpare = columns.some(({ isSpare }) => isSpare);
  const hasCut = columns.some(({ isCut }) => isCut);
  const readDetails = () =>
    columns
      .filter(({ place }) => place !== 'row-actions')
      .map(({ title, cell }) => [title, cell(row)] as const);
  return (
    <>
      <button
        type="button"
        className={classes('whole-row', hasSpare && 'has-spare', hasCut && 'has-cut')}
        aria-label={t('common.view')}
        aria-describedby={nameId}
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
