import type { ReactNode } from 'react';
import './sale.css';

type Row = readonly [name: ReactNode, figure: ReactNode];

interface AmountListProps {
  /** Rows that are `false` are left out. */
  rows: readonly (Row | false)[];
  /** The total, as the last row. */
  sum?: Row | false;
}

/** List of labels and amounts, with an optional total. */
export const AmountList = ({ rows, sum = false }: AmountListProps) => (
  <dl className="whole amounts">
    {[...rows, sum].map(
      (row, index) =>
        row && (
          // biome-ignore lint/suspicious/noArrayIndexKey: two rows can be identical, such as two equal payments
          <div key={index} className={row === sum ? 'strong' : undefined}>
            <dt>{row[0]}</dt>
            <dd>{row[1]}</dd>
          </div>
        ),
    )}
  </dl>
);
