import type { ReactNode } from 'react';

type Row = readonly [name: ReactNode, figure: ReactNode];

interface AmountsProps {
  rows: readonly Row[];
  /** What they come to. */
  sum?: Row | false;
}

/** A bill in small: names on one side, figures on the other. */
export const Amounts = ({ rows, sum }: AmountsProps) => (
  <dl className="whole amounts">
    {[...rows, ...(sum ? [sum] : [])].map((row, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two payments can be the same in all that is known of them
      <div key={index} className={row === sum ? 'strong' : undefined}>
        <dt>{row[0]}</dt>
        <dd>{row[1]}</dd>
      </div>
    ))}
  </dl>
);
