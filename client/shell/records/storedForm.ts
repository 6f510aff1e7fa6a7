import type { UseQueryResult } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { type DefaultValues, type FieldValues, useForm } from 'react-hook-form';
import { toastService } from '../notifications.ts';
import { useTexts } from '../texts/useTexts.ts';
import type { Saving } from '../ui/Dialog.tsx';
import { type Groups, hasParts, typedIn, valuesIn, withoutBlanks, withTyped } from './recordValues.ts';
import { readNow } from './useReading.ts';

/** How what is stored becomes what the form holds, and the other way round. */
export interface FormShape<Stored, Values> {
  /** What the form holds of nothing. */
  empty: Values;
  /** What it holds of what is stored, unless that has the same fields. */
  valuesOf?: (stored: Stored) => Values;
  /** What the server stores otherwise than it was typed. */
  bodyOf?: (values: Values) => object;
  groups?: Groups;
}

interface StoredFormOptions<Stored, Values> extends FormShape<Stored, Values> {
  stored: UseQueryResult<Stored>;
  /** Whether the server has none of it yet. */
  isNew?: boolean;
  /** Whether the server takes nothing but the whole. */
  isWhole?: boolean;
}

/**
 * A form for something that is stored. It sends what was typed in it and nothing else, because somebody may have changed
 * the rest since it was read. What is read later shows in the fields that nobody has touched.
 */
export function useStoredForm<Stored, Values extends FieldValues>(
  options: StoredFormOptions<Stored, Values>,
) {
  const { stored, empty, bodyOf, groups, isNew, isWhole } = options;
  const { valuesOf = (stored: Stored) => valuesIn(stored as object, empty) } = options;
  const { t } = useTexts();
  const form = useForm<Values>({ defaultValues: empty as DefaultValues<Values> });
  const read = useRef(empty);
  const sent = useRef(empty);
  const typed = () => typedIn(form.getValues(), read.current, groups);

  /** Shows what is stored by now. What was typed since `before` stays. */
  const follow = (stored: Stored, before = read.current) => {
    const values = form.getValues();
    read.current = valuesOf(stored);
    // What it has no more is not in it.
    const gone = Object.fromEntries(Object.keys(values).map(name => [name, undefined]));
    const next = { ...gone, ...withTyped(read.current, values, before, groups) };
    // To write a date anew, even the same one, takes away what is typed of it.
    form.setValues(typedIn(next, values) as Partial<Values>);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what was read anew changes the form
  useEffect(() => {
    if (stored.data !== undefined) follow(stored.data);
  }, [stored.data]);

  /** What is to be stored. What the server replaces is read again just before, and what was typed laid over it. */
  const take = async (isReplaced = true) => {
    if (isReplaced) follow(await readNow(stored));
    sent.current = form.getValues();
    return sent.current;
  };
  const submit = (send: (body: object) => unknown, onFault?: () => void) =>
    form.handleSubmit(async () => {
      try {
        // Of a list, too, it takes nothing but the whole.
        const isReplaced = isWhole || Object.values(typed()).some(hasParts);
        const values = await take(isReplaced && !isNew);
        const body = Object.entries({ ...withoutBlanks(values), ...bodyOf?.(values) });
        const changed = isNew || isWhole ? values : typed();
        await send(Object.fromEntries(body.filter(([name]) => name in changed)));
      } catch (error) {
        toastService.error(t('common.error'), (error as Error).message);
      }
    }, onFault);
  return {
    form,
    typed,
    take,
    submit,
    /** To read it again is a part of storing it. */
    whileTaken: <Change extends Saving>(saving: Change) => ({
      ...saving,
      isPending: saving.isPending || form.formState.isSubmitting,
    }),
    /** What was sent is stored, and the form stays open: what was typed since is still to be sent. */
    settle: (stored: Stored) => follow(stored, sent.current),
  };
}
