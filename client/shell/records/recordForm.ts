import type { FieldValues } from 'react-hook-form';
import { toastService } from '../notifications.ts';
import type { modals } from '../texts/es/modals.ts';
import type { Translate } from '../texts/translator.ts';
import { useTexts } from '../texts/useTexts.ts';
import { useChange } from './changes.ts';
import { useRecord } from './lists.ts';
import { fieldsOf, rulesOf } from './rules.ts';
import { type FormShape, useStoredForm } from './storedForm.ts';

/** The records whose dialogs say the same things, each with its own words. */
type RecordKind = Exclude<keyof typeof modals, 'stockMovement' | 'profile' | 'changePassword'>;

/** What the dialog of a record says. */
interface RecordWords {
  title: string;
  submit: string;
  saving?: string;
  done: string;
  doneNote?: string;
  failed: string;
}

const wordsOf = (kind: RecordKind, isNew: boolean, t: Translate): RecordWords => ({
  title: t(`modals.${kind}.${isNew ? 'titleAdd' : 'titleEdit'}`),
  submit: t(`modals.${kind}.${isNew ? 'createButton' : 'updateButton'}`),
  saving: t(`modals.${kind}.saving`),
  done: t(`modals.${kind}.${isNew ? 'createSuccess' : 'updateSuccess'}`),
  doneNote: t(`modals.${kind}.${isNew ? 'createSuccessDesc' : 'updateSuccessDesc'}`),
  failed: t(`modals.${kind}.${isNew ? 'createError' : 'updateError'}`),
});

export interface RecordModalProps<Row> {
  /** The record to change; none for a new one. */
  id?: number | string | undefined;
  onSaved?: ((row: Row) => void) | undefined;
  onClose: () => void;
}

interface RecordFormOptions<Row, Values> extends RecordModalProps<Row>, FormShape<Row, Values> {
  /** Whose words the dialog uses, or words of its own. */
  kind: RecordKind | RecordWords;
  path: string;
  /** Whether it holds a password. */
  isSecret?: boolean;
  /** Says why the record was refused; false leaves it to the server's words. */
  onRefused?: (reason: string) => boolean;
}

const nameIn = ({ name, full_name, terminal_name, quotation_number }: FieldValues) =>
  name ?? full_name ?? terminal_name ?? quotation_number;

/** With a file everything travels as a form, in which an empty text stands for no value. */
function withFile(body: object): object {
  const fields = Object.entries(body);
  if (!fields.some(([, value]) => value instanceof File)) return body;
  const form = new FormData();
  for (const [name, value] of fields) form.append(name, value instanceof File ? value : String(value ?? ''));
  return form;
}

/** One form for a new record and for one that is there, with all that its dialog needs. */
export function useRecordForm<Row, Values extends FieldValues>(options: RecordFormOptions<Row, Values>) {
  const { kind, path, id, isSecret, onSaved, onClose } = options;
  const { t } = useTexts();
  const record = useRecord<Row>(path, id);
  const isNew = id === undefined;
  const { form, submit, whileTaken } = useStoredForm({ ...options, stored: record, isNew });
  const words = typeof kind === 'string' ? wordsOf(kind, isNew, t) : kind;
  const saving = useChange<object, Row>({
    change: fields => {
      const body = withFile(fields);
      if (!id) return { method: 'POST', path, body, isSecret };
      const address = `${path}/${id}`;
      return { method: 'PUT', path: address, body, before: { address, data: record.data } };
    },
    ...words,
    title: fields => [words.title, nameIn({ ...record.data, ...fields })].filter(Boolean).join(': '),
    onRefused: options.onRefused,
    onDone: row => {
      onSaved?.(row);
      onClose();
    },
  });
  const save = submit(body => {
    if (Object.keys(body).length > 0) return saving.mutate(body);
    // Everything is so already, and some records cannot be asked to change nothing.
    toastService.success(words.done, words.doneNote);
    onClose();
  });
  const dialog = {
    title: words.title,
    submit: (saving.isPending && words.saving) || words.submit,
    record: id ? record : undefined,
    saving: whileTaken(saving),
    onSubmit: save,
    onClose,
  };
  return { form, field: fieldsOf(form), dialog, ...rulesOf(t), stored: record.data };
}
