import { type ReactNode, useState } from 'react';
import { Bar, BarChart, CartesianGrid, ResponsiveContainer, Tooltip, XAxis, YAxis } from 'recharts';
import { classes } from '../../shell/ui/classes.ts';
import { Across } from './Across.tsx';

/** What a bar stands for. */
export interface BarKind<Entry> {
  name: string;
  read: (entry: Entry) => number;
  tone: 'brand' | 'good';
}

export interface Named {
  name: string;
}

interface ReportBarsProps<Entry> {
  label: string;
  entries: readonly Entry[];
  bars: readonly BarKind<Entry>[];
  /** From how many letters on a name is cut under its bar. */
  longestName: number;
  write: (value: number) => string;
  /** What there is to know about an entry. */
  tipOf: (entry: Entry) => ReactNode;
}

const GRID = { stroke: 'var(--color-line)', strokeDasharray: '3 3' };
const AXIS = { axisLine: GRID, tickLine: false, tick: { fill: 'var(--color-ink-soft)', fontSize: 12 } };

/** Upright bars. Where they have no room they move sideways. */
export function ReportBars<Entry extends Named>(props: ReportBarsProps<Entry>) {
  const { label, entries, bars, longestName, write, tipOf } = props;
  const [tips, setTip] = useState<HTMLElement | null>(null);
  const shorten = (name: string) => (name.length > longestName ? `${name.slice(0, longestName)}...` : name);
  // Beside the bar that it tells of, and not on it.
  const showTip = (entry: Entry) => (
    <div className={classes('tip', entries.indexOf(entry) >= entries.length / 2 && 'on-left')}>
      {tipOf(entry)}
    </div>
  );
  return (
    <div className="chart">
      <Across label={label}>
        <div style={{ minWidth: `${entries.length * 2.5 + 6}rem` }}>
          <ResponsiveContainer width="100%" height={400}>
            <BarChart data={[...entries]} margin={{ top: 20, right: 30 }}>
              <CartesianGrid {...GRID} vertical={false} />
              <XAxis
                {...AXIS}
                dataKey="name"
                tickFormatter={shorten}
                angle={-45}
                textAnchor="end"
                interval={0}
                height={25 + 5 * longestName}
              />
              <YAxis {...AXIS} axisLine={false} tickFormatter={write} width={88} />
              {tips && (
                <Tooltip
                  portal={tips}
                  cursor={{ fill: 'var(--color-shade)' }}
                  content={({ active, payload }) => active && payload[0] && showTip(payload[0].payload)}
                />
              )}
              {bars.map(({ name, read, tone }) => (
                <Bar
                  key={name}
                  name={name}
                  dataKey={read}
                  fill={`var(--color-${tone})`}
                  radius={[4, 4, 0, 0]}
                  maxBarSize={96}
                  isAnimationActive={false}
                />
              ))}
            </BarChart>
          </ResponsiveContainer>
        </div>
      </Across>
      <div ref={setTip} role="status" />
    </div>
  );
}
