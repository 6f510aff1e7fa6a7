import type { ReactNode } from 'react';
import './detailsList.css';

/** Entries whose value is undefined are left out. */
export type Details = readonly (readonly [label: string, value: ReactNode])[];

/** List of labelled values. */
export function DetailsList({ details, className = 'details' }: { details: Details; className?: string }) {
  return (
    <dl className={className}>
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
