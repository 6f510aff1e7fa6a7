import { parentPort, workerData } from 'node:worker_threads';

/** Worker that sends each request many times at once, alternating between its variants. Reports when all are done. */
const { address, authorization, requests, times, timeout } = workerData;
for (const forms of requests) {
  const ask = async (time: number) => {
    const { method, path, type, body } = forms[time % forms.length];
    const headers = { authorization, ...(type && { 'content-type': type }) };
    const signal = AbortSignal.timeout(timeout);
    const response = await fetch(address + path, { method, headers, body, signal });
    for await (const _part of response.body ?? []);
  };
  // Requests that reach the time limit are aborted, and the next ones follow.
  await Promise.allSettled(Array.from({ length: times }, (_, time) => ask(time)));
}
parentPort?.postMessage('over');
