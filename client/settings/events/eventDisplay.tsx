/*
 * Holds the small display parts that the timeline and the summary by entity share, so that a
 * status, entity or time looks the same in both.
 */
import { Boxes, FileText, type LucideIcon, Package, ShoppingCart } from 'lucide-react';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatDeviceTime } from '../../shell/values/times.ts';
import type { TraceEvent } from './traceEvents.ts';

/**
 * An emitted event has no outcome yet, so its badge has no tone. The key is still listed, because
 * StatusBadge looks up every status here.
 */
const TONES = { success: 'good', error: 'bad', warning: 'warn', emitted: undefined } as const;

export const StatusBadge = ({ status }: Pick<TraceEvent, 'status'>) => (
  <Badge tone={TONES[status]}>{status}</Badge>
);

const ICONS: Record<string, LucideIcon> = { sale: ShoppingCart, stock: Package, invoice: FileText };

export function EntityIcon({ entityType }: Pick<TraceEvent, 'entityType'>) {
  // Types without an icon of their own, such as the fallback 'system' from normalizeTraceEvent,
  // get the general one.
  const Icon = ICONS[entityType] ?? Boxes;
  return <Icon aria-hidden />;
}

/** Formatted JSON, for payloads and results. */
export const JsonBlock = ({ title, value }: { title: string; value: unknown }) => (
  <div>
    <h3>{title}</h3>
    {/* biome-ignore lint/a11y/noNoninteractiveTabindex: long ones scroll, and that must be possible with keys, too */}
    <pre className="json tray" tabIndex={0}>
      {JSON.stringify(value ?? {}, null, 2)}
    </pre>
  </div>
);

export const formatTraceDate = (text: string) => formatDeviceTime(text, 'exact');
