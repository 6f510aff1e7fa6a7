import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { BusyError, HttpError } from '../../lib/errors.ts';
import { FairSemaphore } from '../../lib/fairSemaphore.ts';
import { readNumber } from '../../utils/input.ts';

/** How to find the weight in the response of a scale. */
interface Parser {
  parser_mode: string;
  parser_regex: string | null;
}

/** The response of the scale contains no weight. */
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

/** Reads a number with a decimal comma or point. */
export const readDecimalComma = (value: unknown) =>
  readNumber(typeof value === 'string' ? value.replace(',', '.') : value);

/** Usual searches take less than a millisecond, but a busy machine may delay them. */
const SEARCH_TIMEOUT_MS = 500;

/** The timeout is set inside the thread, because starting the thread may take longer. */
const SEARCH_SCRIPT = `
  const { runInNewContext } = require('node:vm');
  const { parentPort, workerData } = require('node:worker_threads');
  const search = 'text.match(new RegExp(pattern))';
  parentPort.postMessage(runInNewContext(search, workerData, { timeout: ${SEARCH_TIMEOUT_MS} }));
`;

/** Limits concurrent searches, so that they do not use all processors. */
const searchQueue = new FairSemaphore(2, 20);

/** Finds the first match of a user-defined pattern, with a timeout. */
async function matchPattern(pattern: string, text: string): Promise<RegExpMatchArray | null> {
  try {
    return await searchQueue.run(() => searchInThread(pattern, text), Number.POSITIVE_INFINITY);
  } catch (error) {
    if (error instanceof BusyError) throw error;
    throw new HttpError(422, 'Parser regex takes too long');
  }
}

/** Runs in a separate thread that can be terminated, because some patterns take practically forever. */
async function searchInThread(pattern: string, text: string): Promise<RegExpMatchArray | null> {
  const worker = new Worker(SEARCH_SCRIPT, { eval: true, workerData: { pattern, text } });
  try {
    const [match] = await once(worker, 'message');
    return match;
  } finally {
    await worker.terminate();
  }
}
