import { register } from './saleCommittedConnectorObserver.ts';

let isDone = false;

/** Registers, once per process, what reacts to the events of the shop. */
export function bootstrapObservers() {
  if (!isDone) register();
  isDone = true;
}
