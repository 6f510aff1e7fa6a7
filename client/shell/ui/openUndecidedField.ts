/**
 * Opens the `SearchSelect` in which a text was typed that selects nothing: the form still holds the previous selection, so it
 * must not be submitted. Returns false if there is none.
 */
export function openUndecidedField(form: Element | null): boolean {
  const field = form?.querySelector<HTMLElement>('[data-undecided]');
  field?.focus();
  field?.click();
  return Boolean(field);
}
