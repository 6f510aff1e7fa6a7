import { Eye, type LucideIcon, Pencil, Plus, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { request } from './api.ts';
import { useChange, useList } from './lists.ts';
import { useTexts } from './texts/useTexts.ts';
import { Button } from './ui/Button.tsx';
import { type Column, DataTable } from './ui/DataTable.tsx';
import { ConfirmationDialog } from './ui/Dialog.tsx';
import { ListCard, SearchBox } from './ui/ListCard.tsx';
import { type RowAction, RowActions } from './ui/RowActions.tsx';
import { Empty } from './ui/Signs.tsx';

interface RecordsScreenProps<Row extends { name: string }> {
  path: string;
  idOf: (row: Row) => number;
  sortBy: string;
  icon: LucideIcon;
  texts: {
    title: string;
    noun: string;
    search: string;
    add: string;
    empty: string;
    emptyNote: string;
    remove: string;
    removeNote: (name: string) => string;
    removed: string;
  };
  columns: readonly Column<Row>[];
  rights: { create: boolean; update: boolean; delete: boolean };
  /** What the list is narrowed by, and the tools that choose it. */
  filters?: Record<string, string | undefined>;
  among?: ((search: string) => Row[]) | undefined;
  tools?: ReactNode;
  hasSizes?: boolean;
  /** What else can be done with a row. */
  moreActions?: (row: Row) => readonly RowAction[];
  /** Other lists that show the records. */
  shownIn?: string[];
  /** The dialog for a new record, or for the given one. */
  editor: (row: Row | undefined, close: () => void) => ReactNode;
  viewer: (row: Row, close: () => void) => ReactNode;
}

type Open<Row> = { dialog: 'edit' | 'view' | 'remove'; row?: Row };

/** The screen of a simple kind of record: its list, and the dialogs that lead from it. */
export function RecordsScreen<Row extends { name: string }>(props: RecordsScreenProps<Row>) {
  const { path, idOf, sortBy, icon, texts, rights } = props;
  const { t } = useTexts();
  const [open, setOpen] = useState<Open<Row>>();
  const list = useList<Row>(path, { parameters: { sortBy, ...props.filters }, among: props.among });
  const close = () => setOpen(undefined);
  const removal = useChange({
    change: (row: Row) => request(`${path}/${idOf(row)}`, { method: 'DELETE' }),
    refreshes: [path, ...(props.shownIn ?? [])],
    done: texts.removed,
    onDone: close,
  });
  const addButton = rights.create && (
    <Button kind="primary" icon={Plus} aria-label={texts.add} onClick={() => setOpen({ dialog: 'edit' })}>
      <span className="word">{texts.add}</span>
    </Button>
  );
  const actions: Column<Row> = {
    title: t('common.actions'),
    place: 'row-actions',
    cell: row => (
      <RowActions
        actions={[
          { icon: Eye, label: t('common.view'), onChoose: () => setOpen({ dialog: 'view', row }) },
          rights.update && {
            icon: Pencil,
            label: t('common.edit'),
            onChoose: () => setOpen({ dialog: 'edit', row }),
          },
          ...(props.moreActions?.(row) ?? []),
          rights.delete && {
            icon: Trash2,
            label: t('common.delete'),
            onChoose: () => setOpen({ dialog: 'remove', row }),
          },
        ]}
      />
    ),
  };

  return (
    <ListCard
      title={texts.title}
      noun={texts.noun}
      list={list}
      action={addButton}
      hasSizes={props.hasSizes}
      tools={
        <>
          <SearchBox search={list.search} label={texts.search} />
          {props.tools}
        </>
      }
    >
      <DataTable
        query={list.rows}
        columns={[...props.columns, actions]}
        keyOf={idOf}
        empty={
          <Empty icon={icon} title={texts.empty} action={!list.search.text && addButton}>
            {!list.search.text && texts.emptyNote}
          </Empty>
        }
      />
      {open?.dialog === 'edit' && props.editor(open.row, close)}
      {open?.dialog === 'view' && open.row && props.viewer(open.row, close)}
      {open?.dialog === 'remove' && (
        <ConfirmationDialog
          title={texts.remove}
          action={t('common.delete')}
          isOpen
          isBusy={removal.isPending}
          onClose={close}
          onConfirm={() => open.row && removal.mutate(open.row)}
        >
          {texts.removeNote(open.row?.name ?? '')}
        </ConfirmationDialog>
      )}
    </ListCard>
  );
}
