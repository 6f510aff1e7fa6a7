import type { ReactNode } from 'react';

/** Scrolls its contents horizontally, by touch or by keys, if they are wider than the card. */
export const HorizontalScroll = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll only an element with the focus
  <section className="across" tabIndex={0} aria-label={label}>
    {children}
  </section>
);
