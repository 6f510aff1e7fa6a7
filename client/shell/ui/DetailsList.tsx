import type { ReactNode } from 'react';

/** What has no value is left out. */
export type Details = readonly (readonly [label: string, value: ReactNode])[];

/** A record to read. */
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
