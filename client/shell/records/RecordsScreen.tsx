import { type LucideIcon, Plus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { useRights } from '../session/rights.ts';
import type { Translate } from '../texts/translator.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import type { Tone } from '../ui/classes.ts';
import { type Column, DataTable } from '../ui/DataTable.tsx';
import type { Details } from '../ui/DetailsList.tsx';
import { ListCard, SearchBox } from '../ui/ListCard.tsx';
import type { RowAction } from '../ui/RowActions.tsx';
import { Empty } from '../ui/Signs.tsx';
import type { List } from './lists.ts';
import { RecordDialog } from './RecordDialog.tsx';
import { RecordRemoval } from './RecordRemoval.tsx';
import { RecordActions, type RecordDeed, RecordName } from './RecordRow.tsx';

/** The texts that every kind of record has, under the same names. */
export const recordTexts = (
  t: Translate,
  section:
    | 'products'
    | 'categories'
    | 'clients'
    | 'suppliers'
    | 'locations'
    | 'paymentMethods'
    | 'posTerminals',
) => ({
  title: t(`${section}.title`),
  noun: t(`navigation.${section}`),
  search: t(`${section}.searchPlaceholder`),
  emptyNote: t(`${section}.emptyNote`),
  remove: t(`${section}.deleteConfirmTitle`),
  removeNote: (name: string) => t(`${section}.deleteConfirmDesc`, { name }),
  removed: t(`${section}.deleteSuccess`),
  removedNote: t(`${section}.deleteSuccessDesc`),
  notRemoved: t(`${section}.deleteError`),
});

interface RecordsScreenProps<Row extends { name: string }> {
  path: string;
  list: List<Row>;
  idOf: (row: Row) => number;
  icon: LucideIcon;
  texts: ReturnType<typeof recordTexts> & {
    /** What heads the column of the names. */
    name: string;
    add: string;
    view: string;
    empty: string;
    emptySearch?: string;
    notFound: string;
  };
  /** What a list tells of a record besides its name. */
  columns: readonly Column<Row>[];
  /** All that there is to read of a record. */
  detailsOf: (row: Row) => Details;
  rights: ReturnType<typeof useRights>;
  /** The dialog for a new record, or for the given one. */
  editor: (row: Row | undefined, close: () => void) => ReactNode;
  /** Other lists that show the records. */
  shownIn?: string[];
  pictureOf?: (row: Row) => ReactNode;
  markOf?: (row: Row) => ReactNode;
  toneOf?: (row: Row) => Tone | undefined;
  /** Whether the form is for this record, too. */
  isEditable?: (row: Row) => boolean;
  moreActions?: (row: Row) => readonly RowAction[];
  /** Filters beside the search. */
  tools?: ReactNode;
  /** Where else one may go from here. */
  links?: ReactNode;
  hasSizes?: boolean;
}

type Open<Row> = { deed: RecordDeed; row?: Row };

/** The screen of a kind of record: its list, and the dialogs that lead from it. */
export function RecordsScreen<Row extends { name: string }>(props: RecordsScreenProps<Row>) {
  const { path, list, idOf, icon, texts, rights, pictureOf, shownIn } = props;
  const { t } = useTexts();
  const [open, setOpen] = useState<Open<Row>>();
  const close = () => setOpen(undefined);
  const addButton = rights.create && (
    <Button kind="primary" icon={Plus} aria-label={texts.add} onClick={() => setOpen({ deed: 'edit' })}>
      <span className="word">{texts.add}</span>
    </Button>
  );
  const name: Column<Row> = {
    title: texts.name,
    place: 'item-cell',
    cell: row => (
      <RecordName
        id={idOf(row)}
        name={row.name}
        icon={icon}
        picture={pictureOf?.(row)}
        mark={props.markOf?.(row)}
      />
    ),
  };
  const actions: Column<Row> = {
    title: t('common.actions'),
    place: 'row-actions',
    cell: row => (
      <RecordActions
        rights={{ ...rights, update: rights.update && (props.isEditable?.(row) ?? true) }}
        more={props.moreActions?.(row)}
        onChoose={deed => setOpen({ deed, row })}
      />
    ),
  };

  return (
    <ListCard
      title={texts.title}
      noun={texts.noun}
      list={list}
      hasSizes={props.hasSizes}
      action={
        <>
          {props.links}
          {addButton}
        </>
      }
      tools={
        <>
          <SearchBox search={list.search} label={texts.search} />
          {props.tools}
        </>
      }
    >
      <DataTable
        query={list.rows}
        columns={[name, ...props.columns, actions]}
        keyOf={idOf}
        toneOf={props.toneOf}
        empty={
          list.isNarrowed ? (
            <Empty icon={icon} title={texts.emptySearch ?? texts.empty} />
          ) : (
            <Empty icon={icon} title={texts.empty} action={addButton}>
              {texts.emptyNote}
            </Empty>
          )
        }
      />
      {open?.deed === 'edit' && props.editor(open.row, close)}
      {open?.deed === 'view' && open.row && (
        <RecordDialog
          path={path}
          id={idOf(open.row)}
          title={texts.view}
          notFound={texts.notFound}
          detailsOf={props.detailsOf}
          pictureOf={pictureOf}
          onClose={close}
        />
      )}
      {open?.deed === 'remove' && open.row && (
        <RecordRemoval
          path={path}
          id={idOf(open.row)}
          name={open.row.name}
          texts={texts}
          shownIn={shownIn}
          onClose={close}
        />
      )}
    </ListCard>
  );
}
