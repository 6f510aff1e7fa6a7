import type { FieldValues } from 'react-hook-form';
import { toastService } from '../notifications.ts';
import { useOutboxMutation } from '../outbox/useOutboxMutation.ts';
import type { modals } from '../texts/es/modals.ts';
import type { Translate } from '../texts/translator.ts';
import { useTexts } from '../texts/useTexts.ts';
import { useRecord } from './lists.ts';
import { type FormShape, useStoredForm } from './useStoredForm.ts';
import { fieldsOf, rulesOf } from './validationRules.ts';

/** Kinds of records whose dialogs have texts under the same keys. */
type RecordKind = Exclude<keyof typeof modals, 'stockMovement' | 'profile' | 'changePassword'>;

/** Texts of the dialog of a record. */
interface RecordTexts {
  title: string;
  submit: string;
  saving?: string;
  done: string;
  doneNote?: string;
  failed: string;
}

const textsOf = (kind: RecordKind, isNew: boolean, t: Translate): RecordTexts => ({
  title: t(`modals.${kind}.${isNew ? 'titleAdd' : 'titleEdit'}`),
  submit: t(`modals.${kind}.${isNew ? 'createButton' : 'updateButton'}`),
  saving: t(`modals.${kind}.saving`),
  done: t(`modals.${kind}.${isNew ? 'createSuccess' : 'updateSuccess'}`),
  doneNote: t(`modals.${kind}.${isNew ? 'createSuccessDesc' : 'updateSuccessDesc'}`),
  failed: t(`modals.${kind}.${isNew ? 'createError' : 'updateError'}`),
});

export interface RecordModalProps<Row> {
  /** Id of the record to change; undefined for a new one. */
  id?: number | string | undefined;
  onSaved?: ((row: Row) => void) | undefined;
  onClose: () => void;
}

interface RecordFormOptions<Row, Values> extends RecordModalProps<Row>, FormShape<Row, Values> {
  /** A kind of record with standard texts, or other texts. */
  kind: RecordKind | RecordTexts;
  path: string;
  /** True if the record contains a password. */
  isSecret?: boolean;
  /** Describes a record to the user if its request got no answer. By default, the name of the record. */
  nameOf?: (record: FieldValues) => string | undefined;
  /** Shows the refusal itself and returns true; false shows the server's message in a notification. */
  onRefused?: (reason: string) => boolean;
}

const recordNameOf = ({ name, full_name, terminal_name }: FieldValues) => name ?? full_name ?? terminal_name;

/** Converts a body with a file to `FormData`, in which an empty text stands for no value. */
function encodeBody(body: object): object {
  const fields = Object.entries(body);
  if (!fields.some(([, value]) => value instanceof File)) return body;
  const form = new FormData();
  for (const [name, value] of fields) form.append(name, value instanceof File ? value : String(value ?? ''));
  return form;
}

/** Form and dialog properties to create or change a record. */
export function useRecordForm<Row, Values extends FieldValues>(options: RecordFormOptions<Row, Values>) {
  const { kind, path, id, isSecret, nameOf = recordNameOf, onSaved, onClose } = options;
  const { t } = useTexts();
  const record = useRecord<Row>(path, id);
  const isNew = id === undefined;
  // Sent back with a change, so that the server refuses it if the user has not seen the present version.
  const { version } = (record.data ?? {}) as { version?: string };
  const isVersioned = version !== undefined;
  const { form, submit, withPreparation } = useStoredForm({ ...options, stored: record, isNew, isVersioned });
  const texts = typeof kind === 'string' ? textsOf(kind, isNew, t) : kind;
  const saving = useOutboxMutation<object, Row>({
    change: fields => {
      const body = encodeBody(version ? { ...fields, version } : fields);
      if (!id) return { method: 'POST', path, body, isSecret };
      const address = `${path}/${id}`;
      return { method: 'PUT', path: address, body, before: { address, data: record.data } };
    },
    ...texts,
    title: fields => [texts.title, nameOf({ ...record.data, ...fields })].filter(Boolean).join(': '),
    onRefused: options.onRefused,
    onDone: row => {
      onSaved?.(row);
      onClose();
    },
  });
  const save = submit(body => {
    if (Object.keys(body).length > 0) return saving.mutate(body);
    // Nothing has changed, and the server refuses an empty update for some kinds of records.
    toastService.success(texts.done, texts.doneNote);
    onClose();
  });
  const dialog = {
    title: texts.title,
    submit: (saving.isPending && texts.saving) || texts.submit,
    record: id ? record : undefined,
    saving: withPreparation(saving),
    onSubmit: save,
    onClose,
  };
  return { form, field: fieldsOf(form), dialog, ...rulesOf(t), stored: record.data };
}
