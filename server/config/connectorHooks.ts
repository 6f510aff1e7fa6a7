import type { EventPayload } from '../observers/domainEventBus.ts';
import type { TraceContext } from '../observers/workflowTraceService.ts';
import { settings } from './settings.ts';

/** An outside service that takes JSON. */
export interface Connector {
  name: string;
  method: string;
  /** Empty where the shop has no such service. */
  url: string;
  headers: Record<string, string>;
  timeout_ms: number;
}

/** Sends a request to an outside service when something happens. */
export interface ConnectorHook {
  id: string;
  is_active: boolean;
  event_name: string;
  connector: Connector;
  shouldRun?(trace: TraceContext, payload: EventPayload): boolean;
  /** The body of the request; the payload itself unless this makes another one. */
  mapPayload?(trace: TraceContext, payload: EventPayload): unknown;
}

/** The sale that an event is about. */
const saleOf = ({ sale }: EventPayload) => (sale ?? {}) as Record<string, unknown>;

export const connectorHooks: ConnectorHook[] = [
  {
    id: 'billing-sale-committed',
    is_active: true,
    event_name: 'sale.commit.committed',
    connector: {
      name: 'billing-api',
      method: 'POST',
      url: settings.billingConnectorUrl,
      headers: { 'Content-Type': 'application/json' },
      timeout_ms: 15_000,
    },
    shouldRun: (_trace, payload) => Boolean(saleOf(payload).company_id),
    mapPayload(trace, payload) {
      const sale = saleOf(payload);
      return {
        trace_id: trace.traceId,
        event_name: trace.eventName,
        sale_id: sale.sale_id,
        company_id: sale.company_id,
        total_amount: sale.total_amount,
        payment_status: sale.payment_status,
        status: sale.status,
        sale_date: sale.sale_date,
        sale,
      };
    },
  },
];
