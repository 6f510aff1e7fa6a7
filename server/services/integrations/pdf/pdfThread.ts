import { parentPort, workerData } from 'node:worker_threads';
import { readPdfText } from './pdfText.ts';

// Runs as a thread of its own, which is ended when one file takes too long.
parentPort?.postMessage(readPdfText(Buffer.from(workerData)));
