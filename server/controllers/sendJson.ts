import { setImmediate as nextImmediate } from 'node:timers/promises';
import type { Response } from 'express';
import { BusyError } from '../lib/errors.ts';
import { currentCaller, FairSemaphore } from '../lib/fairSemaphore.ts';
import { MemoryBudget } from '../lib/memoryBudget.ts';

/** Minimum length of a chunk, in characters. Serializing one chunk does not noticeably block the event loop. */
const CHUNK_LENGTH = 200_000;
/** Rows that are serialized at once. Even with long texts, they do not exceed a chunk by much. */
const ROWS_PER_PART = 5;

/** Memory budget for responses that clients have not read yet. */
const responseMemory = new MemoryBudget(256 * 1024 * 1024);

/** Serializes one chunk at a time, in fair order between companies. */
const serialization = new FairSemaphore();

/**
 * Sends a JSON response. A long one is serialized and written in chunks, so that it does not block the event loop. The
 * response emits "written" once only the client is waited for, and the data can be released.
 */
export async function sendJson(response: Response, body: object): Promise<void> {
  const chunks = chunksOf(body);
  const { value: first } = chunks.next();
  response.type('json');
  if (first && first.length >= CHUNK_LENGTH) await writeChunks(response, first, chunks);
  else response.send(first);
  response.emit('written');
}

/** Waits for the client only when the memory budget is used up, because the rows take more memory than their text. */
async function writeChunks(response: Response, first: string, others: Iterator<string, undefined>) {
  const { take, release } = responseMemory.reserveFor(currentCaller());
  response.on('close', release);
  const drained = createDrainWaiter(response);
  for (let piece: string | undefined = first; piece && !response.closed; ) {
    const bytes = Buffer.from(piece);
    const hasRoom = take(bytes.length);
    if (!hasRoom && !response.headersSent) throw new BusyError();
    if (!response.write(bytes) && !hasRoom) {
      response.emit('written');
      await drained();
    }
    piece = await serialization.run(
      () => nextImmediate().then(() => others.next().value),
      Number.POSITIVE_INFINITY,
    );
  }
  response.end();
}

/**
 * Returns a function that waits until the client has read all data or has disconnected. Kept apart from `writeChunks`:
 * a connection retains its last response with its listeners, and these must not retain the rows.
 */
function createDrainWaiter(response: Response) {
  let resume = () => {};
  response.on('drain', () => resume()).on('close', () => resume());
  return () =>
    new Promise<void>(resolve => {
      resume = resolve;
    });
}

/** Splits the JSON into chunks of at least `CHUNK_LENGTH` characters, except for the last one. */
function* chunksOf(body: object): Generator<string, undefined> {
  let piece = '';
  for (const text of jsonPartsOf(body)) {
    piece += text;
    if (piece.length < CHUNK_LENGTH) continue;
    yield piece;
    piece = '';
  }
  if (piece) yield piece;
}

function hasLongList(value: unknown): boolean {
  if (Array.isArray(value)) return value.length > ROWS_PER_PART;
  return isPlain(value) && Object.values(value).some(hasLongList);
}

/** Records are excluded: they define their own `toJSON`. */
const isPlain = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** The JSON of a value in parts. Only lists in objects are split, not lists in lists. */
function* jsonPartsOf(value: unknown): Generator<string> {
  if (!hasLongList(value)) yield JSON.stringify(value);
  else if (Array.isArray(value)) yield* listPartsOf(value);
  else yield* memberPartsOf(value as object);
}

function* listPartsOf(list: unknown[]) {
  for (let from = 0; from < list.length; from += ROWS_PER_PART) {
    const rows = JSON.stringify(list.slice(from, from + ROWS_PER_PART));
    yield (from ? ',' : '[') + rows.slice(1, -1);
  }
  yield ']';
}

function* memberPartsOf(record: object) {
  let mark = '{';
  for (const [name, value] of Object.entries(record)) {
    if (value === undefined) continue;
    yield `${mark}${JSON.stringify(name)}:`;
    yield* jsonPartsOf(value);
    mark = ',';
  }
  yield '}';
}
