import { type DefaultValues, type FieldValues, useForm } from 'react-hook-form';
import type { modals } from '../texts/es/modals.ts';
import { useTexts } from '../texts/useTexts.ts';
import { useChange } from './changes.ts';
import { useRecord } from './lists.ts';
import { changedTexts, valuesIn } from './recordValues.ts';
import { fieldsOf, rulesOf } from './rules.ts';

/** The records whose dialogs say the same things, each with its own words. */
type RecordKind = Exclude<keyof typeof modals, 'stockMovement' | 'profile' | 'changePassword'>;

export interface RecordModalProps<Row> {
  /** The record to change; none for a new one. */
  id?: number | undefined;
  onSaved?: ((row: Row) => void) | undefined;
  onClose: () => void;
}

interface RecordFormOptions<Row, Values> extends RecordModalProps<Row> {
  kind: RecordKind;
  path: string;
  /** What a new record starts with. */
  empty: Values;
  /** What the form holds of a record, unless it is what the record says. */
  valuesOf?: (row: Row) => Values;
  /** What the server stores, unless it is what the form holds. A record that is there began with other values. */
  bodyOf?: (values: Values, before: Values | undefined) => object;
  /** Whether it holds a password. */
  isSecret?: boolean;
  /** Says why the record was refused; false leaves it to the server's words. */
  onRefused?: (reason: string) => boolean;
}

const nameIn = ({ name, full_name }: FieldValues) => name ?? full_name ?? '';

/** One form for a new record and for one that is there, with all that its dialog needs. */
export function useRecordForm<Row, Values extends FieldValues>(options: RecordFormOptions<Row, Values>) {
  const { kind, path, id, empty, bodyOf = changedTexts, isSecret, onSaved, onClose } = options;
  const { valuesOf = (row: Row) => valuesIn(row as object, empty) } = options;
  const { t } = useTexts();
  const record = useRecord<Row>(path, id);
  const form = useForm<Values>({
    defaultValues: empty as DefaultValues<Values>,
    ...(record.data && { values: valuesOf(record.data) }),
    // What was typed stays when the record is read again.
    resetOptions: { keepDirtyValues: true },
  });
  const title = t(`modals.${kind}.${id ? 'titleEdit' : 'titleAdd'}`);
  const saving = useChange<Values, Row>({
    change: values => {
      const body = bodyOf(values, record.data && valuesOf(record.data));
      return id ? { method: 'PUT', path: `${path}/${id}`, body } : { method: 'POST', path, body, isSecret };
    },
    title: values => `${title}: ${nameIn(values)}`,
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
    title,
    submit: t(`modals.${kind}.${saving.isPending ? 'saving' : id ? 'updateButton' : 'createButton'}`),
    record: id ? record : undefined,
    saving,
    onSubmit: form.handleSubmit(values => saving.mutate(values)),
    onClose,
  };
  return { form, field: fieldsOf(form), dialog, ...rulesOf(t), stored: record.data };
}
