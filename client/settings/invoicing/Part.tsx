import type { ReactNode } from 'react';
import { classes } from '../../shell/ui/classes.ts';
import { MayChange } from '../../shell/ui/MayChange.tsx';

interface PartProps {
  title: string;
  note?: string;
  action?: ReactNode;
  /** Takes the whole width, where others stand side by side. */
  isWhole?: boolean;
  /** Holds fields in columns, over the whole width. */
  isForm?: boolean;
  /** Holds a table, which reaches from edge to edge. */
  hasTable?: boolean;
  children?: ReactNode;
}

/** A part of the set-up under a heading of its own. */
export const Part = ({ title, note, action, isWhole, isForm, hasTable, children }: PartProps) => (
  <section className={classes((isWhole || isForm || hasTable) && 'whole', hasTable && 'with-table')}>
    <MayChange resource="settings.additionalSettings">
      <div className="form-head">
        <div>
          <h2>{title}</h2>
          {note && <p className="note">{note}</p>}
        </div>
        {action}
      </div>
      {isForm ? <div className="form">{children}</div> : children}
    </MayChange>
  </section>
);
