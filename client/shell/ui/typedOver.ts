import type { FocusEvent, KeyboardEvent, MouseEvent } from 'react';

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
