import { once } from 'node:events';
import { extname } from 'node:path';
import { Worker } from 'node:worker_threads';
import { FairSemaphore } from '../../../lib/fairSemaphore.ts';
import type { Upload } from '../uploads.ts';

/** How long the reading of one file may take, in milliseconds. The thread's own start can take longer on a busy machine. */
const MOST_TIME = 10_000;
const MOST_MEMORY = { maxOldGenerationSizeMb: 512 };

const BEYOND_LIMITS = ['ABORT_ERR', 'ERR_WORKER_OUT_OF_MEMORY'];

/** However many files come in, there is time left for the shop. */
const readings = new FairSemaphore(3, 20);

// A built server consists of JavaScript.
const THREAD = new URL(`./pdfThread${extname(import.meta.url)}`, import.meta.url);

/** The text of an uploaded PDF. One that takes more time or memory than any honest document has none. */
export async function extractPdfText({ buffer }: Pick<Upload, 'buffer'>): Promise<string> {
  if (buffer.length === 0) return '';
  try {
    return await readings.run(() => readInThread(buffer), Number.POSITIVE_INFINITY);
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    if (!BEYOND_LIMITS.includes(code)) throw error;
    console.error('A PDF could not be read within its limits:', code);
    return '';
  }
}

async function readInThread(file: Buffer): Promise<string> {
  const worker = new Worker(THREAD, { workerData: file, resourceLimits: MOST_MEMORY });
  // It may run out of memory when nobody listens any more.
  worker.on('error', () => {});
  try {
    await once(worker, 'online');
    const [text] = await once(worker, 'message', { signal: AbortSignal.timeout(MOST_TIME) });
    return text;
  } finally {
    await worker.terminate();
  }
}
