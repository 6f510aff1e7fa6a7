import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import type { IncomingMessage } from 'node:http';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { send } from './server.ts';

/**
 * Number of other requests that the server serves while it processes a request that was just sent. Detects work that
 * blocks the event loop: then it is 0 or close to it.
 */
export async function countServedDuring(request: Promise<unknown>): Promise<number> {
  let isOver = false;
  request.finally(() => {
    isOver = true;
  });
  // Starts to count after the whole body has arrived, because processing begins then.
  const arriving = await nextRequest();
  while (!arriving.complete) await nextTurn();
  let served = -1;
  for (; !isOver; served += 1) await send('GET', '/health');
  return served;
}

const nextRequest = () =>
  new Promise<IncomingMessage>(resolve => {
    const channel = 'http.server.request.start';
    const listen = (message: unknown) => {
      unsubscribe(channel, listen);
      resolve((message as { request: IncomingMessage }).request);
    };
    subscribe(channel, listen);
  });
