import type { ReactNode } from 'react';
import { Dialog } from './Dialog.tsx';

interface DetailsDialogProps {
  title: string;
  details: readonly (readonly [label: string, value: ReactNode])[];
  onClose: () => void;
  children?: ReactNode;
}

/** A record to read. */
export function DetailsDialog({ title, details, onClose, children }: DetailsDialogProps) {
  return (
    <Dialog title={title} isOpen onClose={onClose}>
      {children}
      <dl className="details">
        {details.map(([label, value]) => (
          <div key={label}>
            <dt className="note">{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </Dialog>
  );
}
