import { send } from './server.ts';

/** The longest that somebody else waits for an answer during a request, as a part of its time. */
export async function longestWaitDuring(request: Promise<unknown>): Promise<number> {
  const started = performance.now();
  let isOver = false;
  request.finally(() => {
    isOver = true;
  });
  let longest = 0;
  while (!isOver) {
    const asked = performance.now();
    await send('GET', '/health');
    longest = Math.max(longest, performance.now() - asked);
  }
  return longest / (performance.now() - started);
}
