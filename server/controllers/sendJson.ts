import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Response } from 'express';
import { BusyError } from '../lib/errors.ts';
import { currentCaller, FairSemaphore } from '../lib/fairSemaphore.ts';
import { Room } from '../lib/room.ts';

/** Making so many letters of JSON at once keeps nobody waiting. */
const LONG = 200_000;
/** Whatever the rows of a list hold, so few of them are not much longer. */
const FEW_ROWS = 5;

/** What all answers together may take in memory until somebody has read them. */
const answers = new Room(256 * 1024 * 1024);

/** However many wait for long answers, one piece is made at a time. */
const writing = new FairSemaphore();

/**
 * Answers with JSON. A long one is written in pieces, between which others get their turn. The response emits "written"
 * as soon as only the reader is waited for.
 */
export async function sendJson(response: Response, body: object): Promise<void> {
  const pieces = piecesOf(body);
  const { value: first } = pieces.next();
  response.type('json');
  if (first && first.length >= LONG) await write(response, first, pieces);
  else response.send(first);
  response.emit('written');
}

/** Waits for the reader only where there is no room: the rows take more memory than their text. */
async function write(response: Response, first: string, others: Iterator<string, undefined>) {
  const { take, leave } = answers.enter(currentCaller());
  response.on('close', leave);
  const emptied = watchReader(response);
  for (let piece: string | undefined = first; piece && !response.closed; ) {
    const bytes = Buffer.from(piece);
    const hasRoom = take(bytes.length);
    if (!hasRoom && !response.headersSent) throw new BusyError();
    if (!response.write(bytes) && !hasRoom) {
      response.emit('written');
      await emptied();
    }
    piece = await writing.run(() => nextTurn().then(() => others.next().value), Number.POSITIVE_INFINITY);
  }
  response.end();
}

/**
 * Gives what waits until the reader has taken all that was written, or has left. A connection keeps its last response,
 * so nothing that listens to one may know the rows.
 */
function watchReader(response: Response) {
  let goOn = () => {};
  response.on('drain', () => goOn()).on('close', () => goOn());
  return () =>
    new Promise<void>(resolve => {
      goOn = resolve;
    });
}

/** All of them are long, but for the last one. */
function* piecesOf(body: object): Generator<string, undefined> {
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
