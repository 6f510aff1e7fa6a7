import { readFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { BUSY_MESSAGE } from '../lib/errors.ts';

const page = readFileSync(new URL('./waiting.html', import.meta.url));
const refusal = { success: false, message: BUSY_MESSAGE };

/** Responds with status 503 during start-up, which load balancers treat as down. Browsers get a waiting page. */
export const answerWhileStarting: RequestListener = ({ headers }, response) => {
  const isPage = headers.accept?.includes('text/html');
  response.writeHead(503, {
    'Content-Type': isPage ? 'text/html; charset=utf-8' : 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
    'Retry-After': 5,
  });
  response.end(isPage ? page : JSON.stringify(refusal));
};
