import { ArrowDown, ArrowUp, ChevronsUpDown } from 'lucide-react';
import { useState } from 'react';

/** Sorting of a table, controlled by its column titles. */
export interface Sort {
  key: string;
  isDescending: boolean;
  choose: (key: string) => void;
}

/** State of the sorting: a new column begins in ascending order, and the same column reverses it. */
export function useSort(key: string, isDescending: boolean): Sort {
  const [order, setOrder] = useState({ key, isDescending });
  const choose = (key: string) => setOrder({ key, isDescending: key === order.key && !order.isDescending });
  return { ...order, choose };
}

interface SortedColumn {
  title: string;
  sortKey?: string;
}

export function sortDirectionOf({ sortKey }: SortedColumn, sort?: Sort) {
  if (!sort || sortKey !== sort.key) return undefined;
  return sort.isDescending ? 'descending' : 'ascending';
}

export function SortTitle({ column, sort }: { column: SortedColumn; sort: Sort }) {
  const { title, sortKey = '' } = column;
  const way = sortDirectionOf(column, sort);
  const Icon = way ? (way === 'descending' ? ArrowDown : ArrowUp) : ChevronsUpDown;
  return (
    <button type="button" onClick={() => sort.choose(sortKey)}>
      {title} <Icon aria-hidden className="small" />
    </button>
  );
}
