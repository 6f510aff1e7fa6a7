import { once } from 'node:events';
import { extname } from 'node:path';
import { Worker } from 'node:worker_threads';
import { FairSemaphore } from '../../../lib/fairSemaphore.ts';
import type { Upload } from '../uploads.ts';

/** Time limit for reading one file, in milliseconds. Starting the thread may take longer on a busy machine. */
const READING_TIMEOUT_MS = 10_000;
const MAX_MEMORY = { maxOldGenerationSizeMb: 512 };

const LIMIT_ERROR_CODES = ['ABORT_ERR', 'ERR_WORKER_OUT_OF_MEMORY'];

/** Limits simultaneous readings, so that many uploads do not slow down the server. */
const readingQueue = new FairSemaphore(3, 20);

// The extension is .js in a built server.
const WORKER_FILE = new URL(`./pdfThread${extname(import.meta.url)}`, import.meta.url);

/**
 * Extracts the text of an uploaded PDF in a worker thread. Returns an empty text if a limit of time or memory is
 * exceeded.
 */
export async function extractPdfText({ buffer }: Pick<Upload, 'buffer'>): Promise<string> {
  if (buffer.length === 0) return '';
  try {
    return await readingQueue.run(() => readInThread(buffer), Number.POSITIVE_INFINITY);
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    if (!LIMIT_ERROR_CODES.includes(code)) throw error;
    console.error('A PDF could not be read within its limits:', code);
    return '';
  }
}

async function readInThread(file: Buffer): Promise<string> {
  const worker = new Worker(WORKER_FILE, { workerData: file, resourceLimits: MAX_MEMORY });
  // The worker may run out of memory after the result was received. Without a listener, that would crash the server.
  worker.on('error', () => {});
  const limit = new AbortController();
  worker.once('online', () => setTimeout(() => limit.abort(), READING_TIMEOUT_MS).unref());
  try {
    // Listens from the start: on a busy server, the text can arrive before `online`.
    const [text] = await once(worker, 'message', { signal: limit.signal });
    return text;
  } finally {
    await worker.terminate();
  }
}
