import { executeForEvent } from './connectorHookService.ts';
import { domainEventBus } from './domainEventBus.ts';

let isBootstrapped = false;

/** Subscribes the connector hooks to sale events, which the server does not emit yet. Runs once per process. */
export function bootstrapObservers() {
  if (isBootstrapped) return;
  isBootstrapped = true;
  for (const event of ['sale.commit.committed', 'sale.commit.completed']) {
    domainEventBus.on(event, (trace, payload) => executeForEvent(event, trace, payload));
  }
}
