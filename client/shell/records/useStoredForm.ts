import type { UseQueryResult } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { type DefaultValues, type FieldValues, useForm } from 'react-hook-form';
import { toastService } from '../notifications.ts';
import { useTexts } from '../texts/useTexts.ts';
import type { Saving } from '../ui/Dialog.tsx';
import {
  blanksToNull,
  findChangedFields,
  type Groups,
  isListOrRecord,
  mergeChanges,
  pickFormValues,
} from './mergeChanges.ts';
import { refetchData } from './useApiQuery.ts';

/** Conversion between a stored record and the values of its form. */
export interface FormShape<Stored, Values> {
  /** Values of the form for a new record. */
  empty: Values;
  /** Form values of a stored record. By default, the fields with the same names. */
  valuesOf?: (stored: Stored) => Values;
  /** Fields that the server stores in another format than the form has. */
  bodyOf?: (values: Values) => object;
  groups?: Groups;
}

interface StoredFormOptions<Stored, Values> extends FormShape<Stored, Values> {
  stored: UseQueryResult<Stored>;
  /** True if the record does not exist on the server yet. */
  isNew?: boolean;
  /** True if the server accepts complete records only. */
  sendsAllFields?: boolean;
  /** True if the server refuses to replace a newer version, so that the user sees it before deciding again. */
  isVersioned?: boolean;
}

/**
 * Form for a stored record. It sends only changed fields, because another user may have changed the rest since it was
 * read. Newer data from the server appears in the fields that the user has not changed.
 */
export function useStoredForm<Stored, Values extends FieldValues>(
  options: StoredFormOptions<Stored, Values>,
) {
  const { stored, empty, bodyOf, groups, isNew, sendsAllFields, isVersioned } = options;
  const { valuesOf = (stored: Stored) => pickFormValues(stored as Stored & Values, empty) } = options;
  const { t } = useTexts();
  const form = useForm<Values>({ defaultValues: empty as DefaultValues<Values> });
  const base = useRef(empty);
  const [isPreparing, setPreparing] = useState(false);
  const findChanges = () => findChangedFields(form.getValues(), base.current, groups);

  /** Shows a newer version of the record, and keeps the user's changes since `before`. */
  const rebase = (stored: Stored, before = base.current) => {
    const values = form.getValues();
    base.current = valuesOf(stored);
    // Removes values that the new version no longer has.
    const removed = Object.fromEntries(Object.keys(values).map(name => [name, undefined]));
    const next = { ...removed, ...mergeChanges(base.current, values, before, groups) };
    // Sets changed fields only: writing to a date input, even the same value, clears a partly typed date.
    form.setValues(findChangedFields(next, values) as Partial<Values>);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only newly read data changes the form
  useEffect(() => {
    if (stored.data !== undefined) rebase(stored.data);
  }, [stored.data]);

  /** Reads the record again, merges the user's changes into it, and returns the result. */
  const readAndMerge = async () => {
    rebase(await refetchData(stored));
    return form.getValues();
  };
  const submit = (send: (body: object) => unknown, onFault?: () => void) =>
    form.handleSubmit(async () => {
      setPreparing(true);
      try {
        // The server also replaces lists as a whole.
        const isReplaced = sendsAllFields || Object.values(findChanges()).some(isListOrRecord);
        const values = isReplaced && !isNew && !isVersioned ? await readAndMerge() : form.getValues();
        const body = Object.entries({ ...blanksToNull(values), ...bodyOf?.(values) });
        const changed = isNew || sendsAllFields ? values : findChanges();
        await send(Object.fromEntries(body.filter(([name]) => name in changed)));
      } catch (error) {
        toastService.error(t('common.error'), (error as Error).message);
      } finally {
        setPreparing(false);
      }
    }, onFault);
  return {
    form,
    findChanges,
    readAndMerge,
    submit,
    /** Adds what happens before a change is sent, such as reading its record again, to the pending state. */
    withPreparation: <Change extends Saving>(saving: Change) => ({
      ...saving,
      isPending: saving.isPending || isPreparing,
    }),
    /** Shows what was stored in a form that stays open. */
    showStored: (stored: Stored) => rebase(stored, form.getValues()),
  };
}
