import { workerData } from 'node:worker_threads';

/**
 * Worker that reads lists without pause. Runs in its own thread, so that it does not disturb the measurement of time.
 */
const { address, headers, lists, first } = workerData;
for (let turn = first; ; turn += 1) {
  const response = await fetch(address + lists[turn % lists.length], { headers });
  await response.arrayBuffer();
  if (!response.ok) throw new Error(`${response.url} answered ${response.status}`);
}
