import { parentPort, workerData } from 'node:worker_threads';

/** Somebody who sends each request many times at once, in all of its forms, and tells when nothing is left to send. */
const { address, authorization, requests, times, patience } = workerData;
for (const forms of requests) {
  const ask = async (time: number) => {
    const { method, path, type, body } = forms[time % forms.length];
    const headers = { authorization, ...(type && { 'content-type': type }) };
    const signal = AbortSignal.timeout(patience);
    const response = await fetch(address + path, { method, headers, body, signal });
    for await (const _part of response.body ?? []);
  };
  // Whoever waits too long goes away, and asks for the next thing.
  await Promise.allSettled(Array.from({ length: times }, (_, time) => ask(time)));
}
parentPort?.postMessage('over');
