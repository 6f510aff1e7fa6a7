import { executeForEvent } from './connectorHookService.ts';
import { domainEventBus } from './domainEventBus.ts';

let isDone = false;

/** Lets outside services know of sales. Only the first call in a process does something. */
export function bootstrapObservers() {
  if (isDone) return;
  isDone = true;
  for (const event of ['sale.commit.committed', 'sale.commit.completed']) {
    domainEventBus.on(event, (trace, payload) => executeForEvent(event, trace, payload));
  }
}
