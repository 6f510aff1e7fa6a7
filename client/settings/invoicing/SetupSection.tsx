import type { ReactNode } from 'react';
import { classes } from '../../shell/ui/classes.ts';
import { PermissionFieldset } from '../../shell/ui/PermissionFieldset.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

interface SetupSectionProps {
  title: string;
  note?: string;
  action?: ReactNode;
  /** A section with a layout spans all columns. `form` arranges fields in a grid, `table` has no padding. */
  layout?: 'whole' | 'form' | 'table';
  children?: ReactNode;
}

/** Section of the invoicing setup, with a heading. It cannot be changed while the configuration is being saved. */
export const SetupSection = ({ title, note, action, layout, children }: SetupSectionProps) => (
  <section className={classes(layout && 'whole', layout === 'table' && 'with-table')}>
    <PermissionFieldset resource="settings.additionalSettings" isBusy={useInvoicingContext().isBusy}>
      <div className="form-head">
        <div>
          <h2>{title}</h2>
          {note && <p className="note">{note}</p>}
        </div>
        {action}
      </div>
      {layout === 'form' ? <div className="form">{children}</div> : children}
    </PermissionFieldset>
  </section>
);
