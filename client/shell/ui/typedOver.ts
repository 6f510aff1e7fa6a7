import { type FocusEvent, type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef } from 'react';

type OnInput<Event> = Event & { currentTarget: HTMLInputElement };

/** Where the last press has selected everything. The next one there places the cursor. */
let pressed: HTMLInputElement | undefined;

export function selectAll(field: HTMLInputElement) {
  pressed = undefined;
  field.select();
}

/** For a field where what is typed takes the place of what stood there: 6 shall not become 61. */
export const typedOver = {
  onFocus: ({ currentTarget }: OnInput<FocusEvent>) => selectAll(currentTarget),
  /** The end of a press would take the selection away, unless the browser is not told of its beginning. */
  onMouseDown(event: OnInput<MouseEvent>) {
    const { currentTarget: field } = event;
    const isSelected = field.selectionStart === 0 && field.selectionEnd === field.value.length;
    if (field === document.activeElement && (field === pressed || !isSelected)) return;
    event.preventDefault();
    field.focus();
    selectAll(field);
    pressed = field;
  },
  /** Where the field stays, another text follows. */
  onKeyDown: ({ key, currentTarget }: OnInput<KeyboardEvent>) => key === 'Enter' && selectAll(currentTarget),
};

/** Goes to a field that may get another number while somebody is there. Unless she types already, that is typed over, too. */
export function useTypedOver(value: string, isTyped: boolean) {
  const field = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another value is selected anew
  useLayoutEffect(() => {
    const { current: input } = field;
    if (!isTyped && input && input === document.activeElement) selectAll(input);
  }, [isTyped, value]);
  return field;
}
