/*
 * For each database, times a small report in quiet and busy phases by turns and compares the two
 * medians. The quiet samples of a round are taken before its readers start, and the readers are
 * terminated before the next round begins, so the two kinds of samples don't mix. The run passes
 * when the busy median is at most MAX_RATIO times the quiet one.
 */
import { performance } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { onBothDatabases } from './support/bothDatabases.ts';
import { startReading } from './support/compareSaleTimes.ts';
import { medianBy, report } from './support/measure.ts';
import { send } from './support/server.ts';

// Response time of a small report while colleagues of the same large shop read the sales of a year.

const SMALL_REPORT = '/api/reports/selling-report?company_id=1&page=1';
const YEAR = '/api/dashboard/admin/stats?type=range&startDate=2025-10-01&endDate=2026-09-30';
const COLLEAGUES = 3;
const ROUNDS = 3;
const MAX_RATIO = 2;

await onBothDatabases(async name => {
  // The result is dropped: these requests only warm the server up, so that the first quiet round
  // isn't slower than the later ones.
  await timesOfReports();
  const [quiet, busy]: [number[], number[]] = [[], []];
  for (let round = 0; round < ROUNDS; round += 1) {
    quiet.push(...(await timesOfReports()));
    const colleagues = Array.from({ length: COLLEAGUES }, () => startReading([YEAR]));
    // Waits until all of them are reading.
    await pause(1000);
    busy.push(...(await timesOfReports()));
    await Promise.all(colleagues.map(colleague => colleague.terminate()));
  }
  // Each median covers 45 samples, 15 from each of the three rounds.
  const [floor, spent] = [quiet, busy].map(times => medianBy(times, time => time)) as [number, number];
  report(
    `${name}: a small report beside ${COLLEAGUES} users of the same shop who read a year takes ` +
      `${(spent / floor).toFixed(2)} times as long as in a quiet shop (at most ${MAX_RATIO}), ` +
      `${spent.toFixed(0)} ms against ${floor.toFixed(0)} ms`,
    spent <= floor * MAX_RATIO,
  );
});

async function timesOfReports(): Promise<number[]> {
  const times: number[] = [];
  for (let turn = 0; turn < 15; turn += 1) {
    const start = performance.now();
    await send('GET', SMALL_REPORT);
    times.push(performance.now() - start);
  }
  return times;
}
