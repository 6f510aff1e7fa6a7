import { Badge } from '../../shell/ui/Signs.tsx';
import type { TraceEvent } from './traceEvents.ts';

const TONES = { success: 'good', error: 'bad', warning: 'warn', emitted: undefined } as const;

export const StatusBadge = ({ status }: Pick<TraceEvent, 'status'>) => (
  <Badge tone={TONES[status]}>{status}</Badge>
);

/** Payloads and results as a developer reads them. */
export const Json = ({ title, value }: { title: string; value: unknown }) => (
  <div>
    <h3>{title}</h3>
    {/* biome-ignore lint/a11y/noNoninteractiveTabindex: long ones scroll, and that must be possible with keys, too */}
    <pre className="json" tabIndex={0}>
      {JSON.stringify(value ?? {}, null, 2)}
    </pre>
  </div>
);

const dates = new Intl.DateTimeFormat('es-CO', { dateStyle: 'medium', timeStyle: 'medium' });

/** A time that cannot be read is shown as it came. */
export function formatTraceDate(text: string): string {
  const date = new Date(text.replace(' ', 'T'));
  return Number.isNaN(date.getTime()) ? text : dates.format(date);
}
