import type { ReactNode } from 'react';
import { Dialog } from './Dialog.tsx';

/** What has no value is left out. */
export type Details = readonly (readonly [label: string, value: ReactNode])[];

interface DetailsDialogProps {
  title: string;
  details: Details;
  onClose: () => void;
  children?: ReactNode;
}

/** A record to read. */
export function DetailsDialog({ title, details, onClose, children }: DetailsDialogProps) {
  return (
    <Dialog title={title} isOpen onClose={onClose}>
      {children}
      <DetailsList details={details} />
    </Dialog>
  );
}

export function DetailsList({ details }: { details: Details }) {
  return (
    <dl className="details">
      {details.map(
        ([label, value]) =>
          value !== undefined && (
            <div key={label}>
              <dt className="note">{label}</dt>
              <dd>{value}</dd>
            </div>
          ),
      )}
    </dl>
  );
}
