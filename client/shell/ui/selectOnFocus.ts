import { type FocusEvent, type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef } from 'react';

type OnInput<Event> = Event & { currentTarget: HTMLInputElement };

/** The field whose text was selected by the last press. The next press places the cursor. */
let selectedByPress: HTMLInputElement | undefined;

export function selectAll(field: HTMLInputElement) {
  selectedByPress = undefined;
  field.select();
}

export const isAllSelected = ({ selectionStart, selectionEnd, value }: HTMLInputElement) =>
  selectionStart === 0 && selectionEnd === value.length;

/** Properties for a field whose text is replaced by typing: it is selected on focus, so that 6 does not become 61. */
export const selectOnFocus = {
  onFocus: ({ currentTarget }: OnInput<FocusEvent>) => selectAll(currentTarget),
  /** The default action would remove the selection at the end of the press. */
  onMouseDown(event: OnInput<MouseEvent>) {
    const { currentTarget: field } = event;
    if (field === document.activeElement && (field === selectedByPress || !isAllSelected(field))) return;
    event.preventDefault();
    field.focus();
    selectAll(field);
    selectedByPress = field;
  },
  /** If the field keeps the focus after Enter, the next text replaces this one. */
  onKeyDown: ({ key, currentTarget }: OnInput<KeyboardEvent>) => key === 'Enter' && selectAll(currentTarget),
};

/** Ref for a field whose value may change while it has the focus. Selects a new value that the user has not typed. */
export function useReselectOnChange(value: string, isTyped: boolean) {
  const field = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new value is selected, too
  useLayoutEffect(() => {
    const { current: input } = field;
    if (!isTyped && input && input === document.activeElement) selectAll(input);
  }, [isTyped, value]);
  return field;
}
