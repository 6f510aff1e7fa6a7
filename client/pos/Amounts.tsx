import type { ReactNode } from 'react';
import './sale.css';

type Row = readonly [name: ReactNode, figure: ReactNode];

interface AmountsProps {
  /** Those that have nothing to tell are left out. */
  rows: readonly (Row | false)[];
  /** What they come to. */
  sum?: Row | false;
}

/** A bill in small: names on one side, figures on the other. */
export const Amounts = ({ rows, sum = false }: AmountsProps) => (
  <dl className="whole amounts">
    {[...rows, sum].map(
      (row, index) =>
        row && (
          // biome-ignore lint/suspicious/noArrayIndexKey: two payments can be the same in all that is known of them
          <div key={index} className={row === sum ? 'strong' : undefined}>
            <dt>{row[0]}</dt>
            <dd>{row[1]}</dd>
          </div>
        ),
    )}
  </dl>
);
