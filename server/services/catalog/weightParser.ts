import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { BusyError, HttpError } from '../../lib/errors.ts';
import { FairSemaphore } from '../../lib/fairSemaphore.ts';
import { readNumber } from '../../utils/input.ts';

/** How to find the weight in the answer of a scale. */
interface Parser {
  parser_mode: string;
  parser_regex: string | null;
}

/** The scale answered, but with no weight. */
export class NoWeightError extends HttpError {
  readonly raw: string;

  constructor(raw: string) {
    super(422, 'No numeric weight value was found in the device response');
    this.raw = raw;
  }
}

const FIRST_NUMBER = /[+-]?\d+(?:[.,]\d+)?/;

export async function extractNumber(raw: string, { parser_mode, parser_regex }: Parser): Promise<number> {
  const text = raw.trim();
  const match = parser_mode === 'regex' && parser_regex ? await matchPattern(parser_regex, text) : null;
  const weight = readDecimalComma(match?.[1] || match?.[0] || FIRST_NUMBER.exec(text)?.[0]);
  if (weight === undefined) throw new NoWeightError(raw);
  return weight;
}

/** The number that a text or a number means, with a comma or a point before its decimals. */
export const readDecimalComma = (value: unknown) =>
  readNumber(typeof value === 'string' ? value.replace(',', '.') : value);

/** How long a search may take, in milliseconds. An honest one takes less than one, but a busy machine lets it wait. */
const MOST_TIME = 500;

/** The time counts from where the thread searches: to start one may take longer. */
const SEARCH = `
  const { runInNewContext } = require('node:vm');
  const { parentPort, workerData } = require('node:worker_threads');
  const search = 'text.match(new RegExp(pattern))';
  parentPort.postMessage(runInNewContext(search, workerData, { timeout: ${MOST_TIME} }));
`;

/** However many scales are read, there is time left for the shop. */
const searches = new FairSemaphore(2, 20);

/** Finds the first match of a pattern that a user wrote, unless that takes too long. */
async function matchPattern(pattern: string, text: string): Promise<RegExpMatchArray | null> {
  try {
    return await searches.run(() => searchInThread(pattern, text), Number.POSITIVE_INFINITY);
  } catch (error) {
    if (error instanceof BusyError) throw error;
    throw new HttpError(422, 'Parser regex takes too long');
  }
}

/** With some patterns a search takes years, and only in a thread of its own it can be ended. */
async function searchInThread(pattern: string, text: string): Promise<RegExpMatchArray | null> {
  const worker = new Worker(SEARCH, { eval: true, workerData: { pattern, text } });
  try {
    const [match] = await once(worker, 'message');
    return match;
  } finally {
    await worker.terminate();
  }
}
