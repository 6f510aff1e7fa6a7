import { useEffect } from 'react';
import type { FieldValues, Path, PathValue, UseFormReturn } from 'react-hook-form';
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

/**
 * Deselects a record that another user has deleted. Its select field already shows the empty option, which the user
 * therefore cannot choose, and the server would refuse the record each time.
 */
export function useDeselectDeleted<Values extends FieldValues>(
  form: UseFormReturn<Values>,
  name: Path<Values>,
  /** Keys of the records that can be selected, and of the stored one; undefined until they are loaded. */
  existing: readonly unknown[] | undefined,
) {
  const selected = form.watch(name);
  const isDeleted = selected !== '' && existing?.every(key => String(key) !== selected);
  useEffect(() => {
    // A newer version of the stored record may have replaced the value since this rendering.
    if (isDeleted && form.getValues(name) === selected) {
      form.setValue(name, '' as PathValue<Values, typeof name>);
    }
  }, [isDeleted, selected, form, name]);
}
