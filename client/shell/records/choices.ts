import { useApiQuery } from './useApiQuery.ts';

/** Addresses of the records that select fields offer. */
const PATHS = {
  '/categories': '/categories/dropdown',
  '/clients': '/clients/dropdown/all',
  '/locations': '/locations/dropdown/all',
  '/measurement-units': '/measurement-units',
  '/payment-methods': '/payment-methods/dropdown',
  '/pos-terminals': '/pos-terminals/dropdown/all?status=ACTIVE',
  '/products': '/products/dropdown/all',
  '/suppliers': '/suppliers/dropdown/all',
};

/** All records of a kind, as options of a select field. They are read again after every change. */
export const useChoices = <Row>(path: keyof typeof PATHS, { enabled = true } = {}) =>
  useApiQuery<Row[]>(PATHS[path], { enabled });

/** Adds the stored value to the options: it may be inactive by now, or the options not loaded yet. */
export const withStored = <Row>(
  choices: readonly Row[] = [],
  stored: readonly (Row | null | undefined)[],
  key: keyof Row,
) => [...new Map([...choices, ...stored].flatMap(row => (row ? [[row[key], row] as const] : []))).values()];
