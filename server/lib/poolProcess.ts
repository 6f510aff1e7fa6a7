import { batchMessages } from './batchMessages.ts';
import { type DatabaseError, TooSlowError } from './errors.ts';
import type { ReadResponse } from './readingProcess.ts';
import { ReadingProcessPool, type ReadStatement } from './readingProcessPool.ts';

interface NewRead extends Omit<ReadStatement, 'signal'> {
  id: number;
  type: 'read';
}

/** A statement to run, `next` for its next rows, or `cancel` to end it early. */
export type PoolRequest = NewRead | { id: number; type: 'next' | 'cancel' };

export interface PoolResponse extends ReadResponse {
  id: number;
  isTooSlow?: boolean;
}

/** Longer responses are sent one by one: receiving several together would block the event loop of the server. */
const MAX_BATCHED_BYTES = 20_000;

interface Read {
  batches: AsyncGenerator<ReadResponse, undefined>;
  /** The next batch, which is read while the server handles the one before. */
  next: Promise<IteratorResult<ReadResponse, undefined>>;
  cancellation: AbortController;
}

/** Responses, or the ids of all reading processes after a change. */
export type PoolMessage = PoolResponse[] | { pids: number[] };

// Child process that runs the pool of reading processes. Like them, it ignores signals and ends after the server.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {});
const pool = new ReadingProcessPool(String(process.argv[2]), pids => process.send?.({ pids }));
const reads = new Map<number, Read>();
const send = batchMessages<PoolResponse>(responses => process.send?.(responses));

process.on('message', requests => {
  for (const request of requests as PoolRequest[]) handle(request);
});
// A response to a server that has crashed fails with this event, and `disconnect` follows.
process.on('error', () => {});
process.on('disconnect', async () => {
  await pool.close();
  process.exit();
});
process.send?.('ready');

function handle(request: PoolRequest) {
  const { id, type } = request;
  const read = type === 'read' ? begin(request) : reads.get(id);
  // A cancellation can arrive after the last response.
  if (!read) return;
  if (type !== 'cancel') return sendNext(id, read);
  read.cancellation.abort();
  end(id, read);
}

function begin({ id, ...statement }: NewRead): Read {
  const cancellation = new AbortController();
  const batches = pool.read({ ...statement, signal: cancellation.signal });
  const read = { batches, cancellation, next: batches.next() };
  reads.set(id, read);
  return read;
}

async function sendNext(id: number, read: Read) {
  try {
    const { value } = await read.next;
    if (!value) return;
    if (value.isLast) end(id, read);
    else {
      read.next = read.batches.next();
      // A failure is handled when the server asks for the batch.
      read.next.catch(() => {});
    }
    if (value.bytes > MAX_BATCHED_BYTES) process.send?.([{ id, ...value }]);
    else send({ id, ...value });
  } catch (error) {
    reads.delete(id);
    const { message, code } = error as DatabaseError;
    const isTooSlow = error instanceof TooSlowError;
    send({ id, names: [], rows: [], bytes: 0, isLast: true, failure: { message, code }, isTooSlow });
  }
}

/** Releases the reading process of a read. */
function end(id: number, { batches }: Read) {
  reads.delete(id);
  batches.return(undefined);
}
