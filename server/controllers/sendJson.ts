import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Response } from 'express';

/** Making so many rows into JSON at once keeps nobody waiting. */
const MOST_ROWS = 500;

/** Answers with JSON. A long list is written in pieces, between which others get their turn. */
export async function sendJson(response: Response, body: object): Promise<void> {
  if (!hasLongList(body)) {
    response.json(body);
    return;
  }
  try {
    await pipeline(Readable.from(inTurns(piecesOf(body))), response.type('json'));
  } catch (error) {
    // Whoever asked may leave in the middle.
    if ((error as NodeJS.ErrnoException).code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error;
  }
}

async function* inTurns(pieces: Iterable<string>) {
  for (const piece of pieces) {
    yield piece;
    await nextTurn();
  }
}

function hasLongList(value: unknown): boolean {
  if (Array.isArray(value)) return value.length > MOST_ROWS;
  return isPlain(value) && Object.values(value).some(hasLongList);
}

/** A record decides itself what it shows. */
const isPlain = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** The JSON of a value that holds a long list somewhere, though not inside another list. */
function* piecesOf(value: unknown): Generator<string> {
  if (!hasLongList(value)) yield JSON.stringify(value);
  else if (Array.isArray(value)) yield* piecesOfList(value);
  else yield* piecesOfMembers(value as object);
}

function* piecesOfList(list: unknown[]) {
  for (let from = 0; from < list.length; from += MOST_ROWS) {
    const rows = JSON.stringify(list.slice(from, from + MOST_ROWS));
    yield (from ? ',' : '[') + rows.slice(1, -1);
  }
  yield ']';
}

function* piecesOfMembers(record: object) {
  let mark = '{';
  for (const [name, value] of Object.entries(record)) {
    if (value === undefined) continue;
    yield `${mark}${JSON.stringify(name)}:`;
    yield* piecesOf(value);
    mark = ',';
  }
  yield '}';
}
