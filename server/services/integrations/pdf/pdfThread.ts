import { parentPort, workerData } from 'node:worker_threads';
import { readPdfText } from './pdfText.ts';

// Worker thread, so that reading a file can be terminated at the time limit.
parentPort?.postMessage(readPdfText(Buffer.from(workerData)));
