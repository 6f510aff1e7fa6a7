import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import type { IncomingMessage } from 'node:http';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { send } from './server.ts';

/** How many others the server serves while it works at a request that was just sent. */
export async function countServedDuring(request: Promise<unknown>): Promise<number> {
  let isOver = false;
  request.finally(() => {
    isOver = true;
  });
  // Before all of it has arrived, there is nothing yet that could keep others waiting.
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
