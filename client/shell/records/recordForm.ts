import { type DefaultValues, type FieldValues, useForm } from 'react-hook-form';
import { request } from '../session/api.ts';
import type { modals } from '../texts/es/modals.ts';
import { useTexts } from '../texts/useTexts.ts';
import { useChange } from './changes.ts';
import { useRecord } from './lists.ts';
import { fieldsOf, rulesOf } from './rules.ts';

/** The records whose dialogs say the same things, each with its own words. */
type RecordKind = Exclude<keyof typeof modals, 'stockMovement' | 'profile' | 'changePassword'>;

interface RecordFormOptions<Row, Values> {
  kind: RecordKind;
  path: string;
  /** The record to change; none for a new one. */
  id?: number | undefined;
  /** What a new record starts with. */
  empty: Values;
  valuesOf: (row: Row) => Values;
  /** What the server stores, unless it is what the form holds. A record that is there began with other values. */
  bodyOf?: (values: Values, before: Values | undefined) => object;
  /** Other lists that show the record. */
  shownIn?: string[];
  onSaved?: ((row: Row) => void) | undefined;
  /** Says why the record was refused; false leaves it to the server's words. */
  onRefused?: (reason: string) => boolean;
  onClose: () => void;
}

/** One form for a new record and for one that is there, with all that its dialog needs. */
export function useRecordForm<Row, Values extends FieldValues>(options: RecordFormOptions<Row, Values>) {
  const { kind, path, id, empty, valuesOf, bodyOf = changedTexts, shownIn = [], onSaved, onClose } = options;
  const { t } = useTexts();
  const record = useRecord<Row>(path, id);
  const form = useForm<Values>({
    defaultValues: empty as DefaultValues<Values>,
    ...(record.data && { values: valuesOf(record.data) }),
    // What was typed stays when the record is read again.
    resetOptions: { keepDirtyValues: true },
  });
  const saving = useChange<Values, Row>({
    change: (values, sendOnce) => {
      const body = bodyOf(values, record.data && valuesOf(record.data));
      return id
        ? request(`${path}/${id}`, { method: 'PUT', body })
        : sendOnce(path, { method: 'POST', body });
    },
    title: t(`modals.${kind}.titleAdd`),
    refreshes: [path, ...shownIn],
    done: t(`modals.${kind}.${id ? 'updateSuccess' : 'createSuccess'}`),
    doneNote: t(`modals.${kind}.${id ? 'updateSuccessDesc' : 'createSuccessDesc'}`),
    failed: t(`modals.${kind}.${id ? 'updateError' : 'createError'}`),
    onRefused: options.onRefused,
    onDone: row => {
      onSaved?.(row);
      onClose();
    },
  });
  const dialog = {
    title: t(`modals.${kind}.${id ? 'titleEdit' : 'titleAdd'}`),
    submit: t(`modals.${kind}.${saving.isPending ? 'saving' : id ? 'updateButton' : 'createButton'}`),
    record: id ? record : undefined,
    isBusy: saving.isPending,
    onSubmit: form.handleSubmit(values => saving.mutate(values)),
    onClose,
  };
  return { form, field: fieldsOf(form), dialog, ...rulesOf(t), stored: record.data };
}

type Fields = Record<string, unknown>;

/** Of the fields those that were changed: somebody else may have changed the others since the form was opened. */
export const changesOf = (fields: Fields, before: Fields = {}) =>
  Object.fromEntries(Object.entries(fields).filter(([name, value]) => value !== before[name]));

const changedTexts = (values: object, before: object | undefined) =>
  changesOf(withoutBlanks(values), before && withoutBlanks(before));

/** A field that was emptied loses its value. */
const withoutBlanks = (values: object) =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.trim() || null : value,
    ]),
  );
