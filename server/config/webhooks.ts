import type { EventPayload } from '../observers/domainEventBus.ts';
import type { TraceContext } from '../observers/workflowTraceService.ts';
import { settings } from './settings.ts';

/** External service that receives JSON. */
export interface Connector {
  name: string;
  method: string;
  /** Empty if no such service is configured. */
  url: string;
  headers: Record<string, string>;
  timeout_ms: number;
}

/** Webhook: sends a request to an external service after an event. */
export interface Webhook {
  id: string;
  is_active: boolean;
  event_name: string;
  connector: Connector;
  shouldRun?(trace: TraceContext, payload: EventPayload): boolean;
  /** Creates the request body; by default it is the payload. */
  mapPayload?(trace: TraceContext, payload: EventPayload): unknown;
}

/** The sale in the payload of an event. */
const saleOf = ({ sale }: EventPayload) => (sale ?? {}) as Record<string, unknown>;

export const webhooks: Webhook[] = [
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
