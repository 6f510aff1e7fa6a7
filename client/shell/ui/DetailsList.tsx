import type { ReactNode } from 'react';
import './detailsList.css';

/** What has no value is left out. */
export type Details = readonly (readonly [label: string, value: ReactNode])[];

/** What is known of something. */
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
