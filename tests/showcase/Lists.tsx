/*
 * Shows a client list as a page would build it, with figures, search, filters, page controls, row
 * actions and a confirmation dialog, all on fixed sample rows. One set of columns and one
 * query-like object, `reading`, feed four tables: the first has rows, and the others show an empty
 * list, an error and a fetch under way. Choosing to delete a row opens the dialog, but no row is
 * ever removed.
 */
import { PackageOpen, Pencil, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { QueryFilterButton, QueryFilterChips } from '../../client/shell/filter/QueryFilterButton.tsx';
import type { QueryFields } from '../../client/shell/filter/queryFilter.ts';
import { useQueryFilter } from '../../client/shell/filter/useQueryFilter.ts';
import { useSearchField } from '../../client/shell/records/lists.ts';
import { type Column, DataTable } from '../../client/shell/ui/DataTable.tsx';
import { ConfirmationDialog } from '../../client/shell/ui/Dialog.tsx';
import { Figures } from '../../client/shell/ui/Figures.tsx';
import { ListCard, SearchBox } from '../../client/shell/ui/ListCard.tsx';
import { ResponsiveButton } from '../../client/shell/ui/ResponsiveButton.tsx';
import { RowActions } from '../../client/shell/ui/RowActions.tsx';
import { Badge, Empty } from '../../client/shell/ui/Signs.tsx';

const CLIENTS = [
  { name: 'Ana Lucía Benavides', phone: '300 555 0117', balance: '$ 0' },
  { name: 'Luz Dary Quintero de Restrepo', phone: '300 555 0142', balance: '$ 184.300' },
  {
    name: 'Restaurante y Asadero El Buen Sabor del Llano S. A. S.',
    phone: '300 555 0163',
    balance: '$ 1.250.000',
  },
];

/**
 * One element serves both the list card and `NoClients`. React elements are immutable, so the same
 * one can be rendered in several places.
 */
const addButton = <ResponsiveButton kind="primary" icon={Plus} label="Añadir Cliente" />;

/**
 * The filter gets the balance as digits only: '$ 1.250.000' becomes '1250000', and '$ 0' becomes
 * '0'. This suits whole amounts that are not negative; a sign or a decimal separator would be
 * lost.
 */
const FIELDS: QueryFields<(typeof CLIENTS)[number]> = [
  { value: 'name', label: 'Cliente', type: 'text', read: client => client.name },
  { value: 'balance', label: 'Saldo', type: 'money', read: client => client.balance.replace(/\D/g, '') },
];

export function Lists() {
  const search = useSearchField();
  // The page and its size only move the page controls; the rows stay the same three clients. The
  // numbers match at the start: 97 records at 10 a page make 10 pages.
  const [page, turnTo] = useState(5);
  const [size, resize] = useState(10);
  // The name of the client to delete, which also serves as the sign that the dialog is open.
  // `undefined` closes it.
  const [chosen, choose] = useState<string>();
  const close = () => choose(undefined);
  const columns: Column<(typeof CLIENTS)[number]>[] = [
    { title: 'Cliente', place: 'item-cell', cell: client => <strong>{client.name}</strong> },
    { title: 'Teléfono', isSpare: true, cell: client => client.phone },
    {
      title: 'Estado',
      place: 'detail',
      // Compares the written text, so only exactly '$ 0' counts as settled.
      cell: client => (client.balance === '$ 0' ? <Badge tone="good">Al día</Badge> : <Badge>Fiado</Badge>),
    },
    { title: 'Saldo', place: 'figure', isAmount: true, cell: client => client.balance },
    {
      title: 'Acciones',
      place: 'row-actions',
      cell: ({ name }) => (
        <RowActions
          actions={[
            { icon: Pencil, label: 'Editar', onChoose: close },
            { icon: Trash2, label: 'Eliminar', onChoose: () => choose(name) },
          ]}
        />
      ),
    },
  ];
  // Names serve as row keys, so no two sample clients may share one.
  const table = { columns, keyOf: (client: { name: string }) => client.name, empty: <NoClients /> };
  // Stands in for the result of a query, in the state before any data has come. The tables below
  // copy it and replace one field each. `close` fills the place of `refetch`, as a call that does
  // no harm here.
  const reading = { data: undefined, error: null, isPending: true, isFetching: false, refetch: close };
  const clients = { ...reading, data: CLIENTS };
  // `filteredRows` may be missing, in which case the table falls back to `clients`.
  const filter = useQueryFilter(FIELDS, clients);

  return (
    <>
      <div className="wide">
        <Figures
          hasFailed={false}
          figures={[
            { label: 'Clientes', value: '97', note: '3 con saldo' },
            { label: 'Saldo', value: undefined },
          ]}
        />
      </div>
      <div className="wide">
        <ListCard
          title="Tabla"
          noun="clients"
          action={addButton}
          tools={
            <>
              <SearchBox search={search} label="Buscar clientes..." />
              <QueryFilterButton filter={filter} title="Filtros de clientes" />
              <QueryFilterChips filter={filter} />
            </>
          }
          list={{ page, pages: 10, total: 97, size, resize, turnTo }}
          hasSizes
        >
          <DataTable query={filter.filteredRows ?? clients} {...table} />
        </ListCard>
        {chosen && (
          <ConfirmationDialog title="Eliminar Cliente" action="Eliminar" onConfirm={close} onClose={close}>
            ¿Seguro que quieres eliminar <strong>{chosen}</strong>?
          </ConfirmationDialog>
        )}
      </div>
      <section className="card">
        <DataTable query={{ ...reading, data: [] }} {...table} />
      </section>
      <section className="card">
        <DataTable query={{ ...reading, error: new Error('La tienda no responde.') }} {...table} />
      </section>
      <section className="card wide">
        <DataTable query={{ ...reading, isFetching: true }} {...table} />
      </section>
    </>
  );
}

function NoClients() {
  return (
    <Empty icon={PackageOpen} title="Aún no hay clientes" action={addButton}>
      Aquí verás quién te compra y cuánto te debe.
    </Empty>
  );
}
