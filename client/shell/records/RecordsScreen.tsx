import { Eye, type LucideIcon, Pencil, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { useRights } from '../session/rights.ts';
import type { Translate } from '../texts/translator.ts';
import { useTexts } from '../texts/useTexts.ts';
import type { Tone } from '../ui/classes.ts';
import { type Column, DataTable } from '../ui/DataTable.tsx';
import type { Details } from '../ui/DetailsList.tsx';
import { ListCard, SearchBox } from '../ui/ListCard.tsx';
import { AddButton } from '../ui/ResponsiveButton.tsx';
import { type RowAction, RowActions } from '../ui/RowActions.tsx';
import { Empty } from '../ui/Signs.tsx';
import type { List } from './lists.ts';
import { RecordDialog } from './RecordDialog.tsx';
import { RecordRemoval } from './RecordRemoval.tsx';

/** Texts that every kind of record has under the same keys. */
export const recordTexts = (
  t: Translate,
  section:
    | 'products'
    | 'categories'
    | 'clients'
    | 'suppliers'
    | 'locations'
    | 'paymentMethods'
    | 'posTerminals'
    | 'users'
    | 'roles',
) => ({
  title: t(`${section}.title`),
  noun: section,
  search: t(`${section}.searchPlaceholder`),
  emptyNote: t(`${section}.emptyNote`),
  remove: t(`${section}.deleteConfirmTitle`),
  removeNote: (name: string) => t(`${section}.deleteConfirmDesc`, { name }),
  removed: t(`${section}.deleteSuccess`),
  removedNote: t(`${section}.deleteSuccessDesc`),
  notRemoved: t(`${section}.deleteError`),
});

/** Users have a full name, all other records a name. */
type Named = { name: string } | { full_name: string | null; username: string };

const nameOf = (row: Named) => ('name' in row ? row.name : row.full_name || row.username);

interface RecordsScreenProps<Row extends Named> {
  list: List<Row>;
  idOf: (row: Row) => number;
  icon: LucideIcon;
  texts: ReturnType<typeof recordTexts> & {
    /** Purpose of the screen. */
    note?: string;
    /** Heading of the name column. */
    name: string;
    add: string;
    empty: string;
    emptySearch?: string;
    /** Title of the details dialog, and its text when the record no longer exists. */
    view: string;
    notFound: string;
  };
  /** All columns except the name and the actions. */
  columns: readonly Column<Row>[];
  detailsOf: (row: Row) => Details;
  rights: ReturnType<typeof useRights>;
  /** The dialog for a new record, or for the given one. */
  editor: (row: Row | undefined, close: () => void) => ReactNode;
  pictureOf?: (row: Row) => ReactNode;
  /** Text below the name, instead of the record's number. */
  noteOf?: (row: Row) => ReactNode;
  markOf?: (row: Row) => ReactNode;
  toneOf?: (row: Row) => Tone | undefined;
  /** False if the user's rights do not include this record. */
  mayChange?: (row: Row) => boolean;
  moreActions?: (row: Row) => readonly RowAction[];
  /** Consequences of the deletion for other records. */
  lossOf?: (row: Row) => ReactNode;
  /** Filters beside the search. */
  tools?: ReactNode;
  /** Links to related screens. */
  links?: ReactNode;
  hasSizes?: boolean;
}

type DialogKind = 'view' | 'edit' | 'remove';

/** Screen of one kind of record: its list, and the dialogs to view, edit and delete a record. */
export function RecordsScreen<Row extends Named>(props: RecordsScreenProps<Row>) {
  const { list, idOf, icon, texts, rights, pictureOf } = props;
  const { t } = useTexts();
  const [open, setOpen] = useState<{ dialog: DialogKind; row?: Row }>();
  const close = () => setOpen(undefined);
  const addButton = rights.create && (
    <AddButton label={texts.add} onClick={() => setOpen({ dialog: 'edit' })} />
  );
  const name: Column<Row> = {
    title: texts.name,
    place: 'item-cell',
    cell: row => (
      <div className="item with-sign">
        {pictureOf?.(row) ?? (
          <span className="picture">
            <props.icon aria-hidden />
          </span>
        )}
        <div>
          <strong>{nameOf(row)}</strong>
          <p className="note">
            {props.markOf?.(row)} {props.noteOf?.(row) ?? `${t('fallback.id')}: #${idOf(row)}`}
          </p>
        </div>
      </div>
    ),
  };
  const actionsFor = (row: Row) => {
    const { mayChange = () => true, moreActions = () => [] } = props;
    const action = (icon: LucideIcon, label: string, dialog: DialogKind) => ({
      icon,
      label,
      onChoose: () => setOpen({ dialog, row }),
    });
    return [
      action(Eye, t('common.view'), 'view'),
      rights.update && mayChange(row) && action(Pencil, t('common.edit'), 'edit'),
      ...moreActions(row),
      rights.delete && mayChange(row) && action(Trash2, t('common.delete'), 'remove'),
    ];
  };
  const actions: Column<Row> = {
    title: t('common.actions'),
    place: 'row-actions',
    cell: row => <RowActions actions={actionsFor(row)} />,
  };

  return (
    <ListCard
      title={texts.title}
      note={texts.note}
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
        hasRowDetails={false}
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
      {open?.dialog === 'edit' && props.editor(open.row, close)}
      {open?.dialog === 'view' && open.row && (
        <RecordDialog
          path={list.path}
          id={idOf(open.row)}
          title={texts.view}
          notFound={texts.notFound}
          detailsOf={props.detailsOf}
          pictureOf={pictureOf}
          onClose={close}
        />
      )}
      {open?.dialog === 'remove' && open.row && (
        <RecordRemoval
          path={list.path}
          id={idOf(open.row)}
          name={nameOf(open.row)}
          texts={texts}
          onClose={close}
        >
          {props.lossOf?.(open.row)}
        </RecordRemoval>
      )}
    </ListCard>
  );
}
