import { parentPort, workerData } from 'node:worker_threads';

/** Somebody who asks for each address many times at once, and tells when all of it is answered. */
const { address, headers, paths, times } = workerData;
for (const path of paths) {
  const ask = async () => {
    const { body } = await fetch(address + path, { headers });
    for await (const _part of body ?? []);
  };
  await Promise.all(Array.from({ length: times }, ask));
}
parentPort?.postMessage('over');
