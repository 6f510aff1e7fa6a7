import type { ReactNode } from 'react';

interface SectionHeadProps {
  title: string;
  /** Description below the title. */
  note: string;
  /** Contents beside the title. */
  children?: ReactNode;
}

export const SectionHead = ({ title, note, children }: SectionHeadProps) => (
  <header className="card-head">
    <div>
      <h2>{title}</h2>
      <p className="note">{note}</p>
    </div>
    {children}
  </header>
);
