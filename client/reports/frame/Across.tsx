import type { ReactNode } from 'react';

/** What may be wider than its card is moved sideways, with a finger or with keys. */
export const Across = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus no key could move it
  <section className="across" tabIndex={0} aria-label={label}>
    {children}
  </section>
);
