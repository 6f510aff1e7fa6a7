import type { ReactNode } from 'react';
import { classes } from '../../shell/ui/classes.ts';
import { PermissionFieldset } from '../../shell/ui/PermissionFieldset.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

interface PartProps {
  title: string;
  note?: string;
  action?: ReactNode;
  /** Spans all columns. */
  isWhole?: boolean;
  /** Spans all columns and arranges its fields in a grid. */
  isForm?: boolean;
  /** Spans all columns and contains a table without padding. */
  hasTable?: boolean;
  children?: ReactNode;
}

/** Section of the invoicing setup, with a heading. It cannot be changed while the configuration is being saved. */
export const SetupSection = ({ title, note, action, isWhole, isForm, hasTable, children }: PartProps) => (
  <section className={classes((isWhole || isForm || hasTable) && 'whole', hasTable && 'with-table')}>
    <PermissionFieldset resource="settings.additionalSettings" isBusy={useInvoicingContext().isBusy}>
      <div className="form-head">
        <div>
          <h2>{title}</h2>
          {note && <p className="note">{note}</p>}
        </div>
        {action}
      </div>
      {isForm ? <div className="form">{children}</div> : children}
    </PermissionFieldset>
  </section>
);
