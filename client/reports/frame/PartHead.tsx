import type { ReactNode } from 'react';

interface PartHeadProps {
  title: string;
  /** What the card shows. */
  note: string;
  /** What stands beside them. */
  children?: ReactNode;
}

export const PartHead = ({ title, note, children }: PartHeadProps) => (
  <header className="card-head">
    <div>
      <h2>{title}</h2>
      <p className="note">{note}</p>
    </div>
    {children}
  </header>
);
