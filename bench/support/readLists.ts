import { workerData } from 'node:worker_threads';

/** Somebody who turns through lists without a pause, on a thread of its own so that nobody else's clock is held up. */
const { address, headers, lists, first } = workerData;
for (let turn = first; ; turn += 1) {
  const response = await fetch(address + lists[turn % lists.length], { headers });
  await response.arrayBuffer();
  if (!response.ok) throw new Error(`${response.url} answered ${response.status}`);
}
