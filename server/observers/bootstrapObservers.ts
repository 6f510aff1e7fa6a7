/** Registers, once per process, what reacts to the events of the shop. So far nothing does. */
export function bootstrapObservers() {}
