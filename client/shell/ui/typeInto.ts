/** Sets the text of a field as if it was typed, so that React updates the field's component. */
export function typeInto(field: HTMLInputElement, text: string) {
  if (field.value === text) return;
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field);
  for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }));
}

/** Content and selection of a field, to which it can return. */
export interface FieldState {
  field: HTMLInputElement;
  text: string;
  start: number | null;
  end: number | null;
  /** True if the dialog of the field had unsaved edits. */
  isDialogEdited: boolean;
}

/** Undefined for controls that are not fields. */
export function readFieldState(control: HTMLElement): FieldState | undefined {
  if (!control.matches('input, textarea, select')) return undefined;
  const field = control as HTMLInputElement;
  const { value: text, selectionStart: start, selectionEnd: end } = field;
  return { field, text, start, end, isDialogEdited: field.closest('[data-edited]') !== null };
}

export function restoreField({ field, text, start, end, isDialogEdited }: FieldState) {
  typeInto(field, text);
  if (!isDialogEdited) field.closest('[data-edited]')?.removeAttribute('data-edited');
  // Restores the selection, so that the next key replaces it.
  if (typeof start === 'number') field.setSelectionRange(start, end);
}
