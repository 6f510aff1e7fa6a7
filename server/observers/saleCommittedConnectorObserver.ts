/*
 * Subscribes to two sale events on the domain event bus and hands each one to the connector hooks.
 */
import { executeForEvent } from './connectorHookService.ts';
import { domainEventBus } from './domainEventBus.ts';

/** Lets outside services know of sales. */
export function register() {
  for (const event of ['sale.commit.committed', 'sale.commit.completed']) {
    domainEventBus.on(event, (trace, payload) => executeForEvent(event, trace, payload));
  }
}
