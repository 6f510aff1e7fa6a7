import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Response } from 'express';
import { Turnstile } from '../lib/turnstile.ts';

/** Making so many letters of JSON at once keeps nobody waiting. */
const LONG = 200_000;
/** Whatever the rows of a list hold, so few of them are not much longer. */
const FEW_ROWS = 5;

/** Answers with JSON. A long one is written in pieces, between which others get their turn. */
export async function sendJson(response: Response, body: object): Promise<void> {
  const pieces = piecesOf(body);
  const { value: first = '' } = pieces.next();
  response.type('json');
  if (first.length < LONG) {
    response.send(first);
    return;
  }
  try {
    await pipeline(Readable.from(inTurns(first, pieces)), response);
  } catch (error) {
    // Whoever asked may leave in the middle.
    if ((error as NodeJS.ErrnoException).code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error;
  }
}

/** However many wait for long answers, one piece is made at a time. */
const writing = new Turnstile();

async function* inTurns(first: string, others: Iterator<string>) {
  let piece: IteratorResult<string> = { value: first };
  while (!piece.done) {
    yield piece.value;
    piece = await writing.pass(() => nextTurn().then(() => others.next()), Number.POSITIVE_INFINITY);
  }
}

/** All of them are long, but for the last one. */
function* piecesOf(body: object) {
  let piece = '';
  for (const text of textsOf(body)) {
    piece += text;
    if (piece.length < LONG) continue;
    yield piece;
    piece = '';
  }
  if (piece) yield piece;
}

function hasRows(value: unknown): boolean {
  if (Array.isArray(value)) return value.length > FEW_ROWS;
  return isPlain(value) && Object.values(value).some(hasRows);
}

/** A record decides itself what it shows. */
const isPlain = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** The JSON of a value that holds a list somewhere, though not inside another list. */
function* textsOf(value: unknown): Generator<string> {
  if (!hasRows(value)) yield JSON.stringify(value);
  else if (Array.isArray(value)) yield* textsOfList(value);
  else yield* textsOfMembers(value as object);
}

function* textsOfList(list: unknown[]) {
  for (let from = 0; from < list.length; from += FEW_ROWS) {
    const rows = JSON.stringify(list.slice(from, from + FEW_ROWS));
    yield (from ? ',' : '[') + rows.slice(1, -1);
  }
  yield ']';
}

function* textsOfMembers(record: object) {
  let mark = '{';
  for (const [name, value] of Object.entries(record)) {
    if (value === undefined) continue;
    yield `${mark}${JSON.stringify(name)}:`;
    yield* textsOf(value);
    mark = ',';
  }
  yield '}';
}
