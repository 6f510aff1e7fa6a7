/** Keeps an event from the browser and from all later listeners. */
export function stopEvent(event: Event) {
  event.preventDefault();
  event.stopPropagation();
}
