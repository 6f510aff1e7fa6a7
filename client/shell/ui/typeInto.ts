/** Sets the text of a field as if it was typed, so that React updates the field's component. */
export function typeInto(field: HTMLInputElement, text: string) {
  // An incomplete date has an empty text, too.
  if (field.value === text && !field.validity.badInput) return;
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field);
  for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }));
}

/** Content and selection of a field, to which it can return. */
export interface FieldState {
  field: HTMLInputElement;
  /** Texts of this field and of the others in its form, which may depend on it. */
  texts: Map<HTMLInputElement, string>;
  start: number | null;
  end: number | null;
  /** True if the dialog of the field had unsaved edits. */
  isDialogEdited: boolean;
}

/** Undefined for controls that are not fields. */
export function readFieldState(control: HTMLElement): FieldState | undefined {
  if (!control.matches('input, textarea, select')) return undefined;
  const field = control as HTMLInputElement;
  const { form, selectionStart: start, selectionEnd: end } = field;
  // Without dates, because restoring an incomplete one would empty it.
  const others = form?.querySelectorAll<HTMLInputElement>('input:not([type=date]), textarea, select') ?? [];
  const texts = new Map([field, ...others].map(each => [each, each.value]));
  return { field, texts, start, end, isDialogEdited: field.closest('[data-edited]') !== null };
}

export function restoreField({ field, texts, start, end, isDialogEdited }: FieldState) {
  for (const [each, text] of texts) typeInto(each, text);
  if (!isDialogEdited) field.closest('[data-edited]')?.removeAttribute('data-edited');
  // Restores the selection, so that the next key replaces it.
  if (typeof start === 'number') field.setSelectionRange(start, end);
}
