import type { ComponentProps, KeyboardEvent } from 'react';

/** One of several views in the same place. The arrow keys go from one to the next. */
export const Tab = ({ isOpen, ...more }: ComponentProps<'button'> & { isOpen: boolean }) => (
  <button type="button" role="tab" aria-selected={isOpen} onKeyDown={moveFocus} {...more} />
);

function moveFocus({ key, currentTarget }: KeyboardEvent) {
  const { nextElementSibling, previousElementSibling } = currentTarget;
  const next = { ArrowRight: nextElementSibling, ArrowLeft: previousElementSibling }[key];
  if (next instanceof HTMLElement) next.focus();
}
