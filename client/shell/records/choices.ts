import { useReading } from './useReading.ts';

/** Where the records are that a field offers. */
const ADDRESSES = {
  '/categories': '/categories/dropdown',
  '/clients': '/clients/dropdown/all',
  '/locations': '/locations/dropdown/all',
  '/measurement-units': '/measurement-units',
  '/payment-methods': '/payment-methods/dropdown',
  '/pos-terminals': '/pos-terminals/dropdown/all?status=ACTIVE',
  '/products': '/products/dropdown/all',
  '/suppliers': '/suppliers/dropdown/all',
};

/** All records of a kind, to choose one from. Whoever stores another one has them read again. */
export const useChoices = <Row>(path: keyof typeof ADDRESSES, { enabled = true } = {}) =>
  useReading<Row[]>(ADDRESSES[path], { enabled });

/** The choices with what was chosen before: it may be switched off by now, or the choices not be read yet. */
export const withStored = <Row>(
  choices: readonly Row[] = [],
  stored: readonly (Row | null | undefined)[],
  key: keyof Row,
) => [...new Map([...choices, ...stored].flatMap(row => (row ? [[row[key], row] as const] : []))).values()];
