import { setTimeout as pause } from 'node:timers/promises';
import { onBothDatabases } from './support/bothDatabases.ts';
import { startReading } from './support/busyTill.ts';
import { signIn } from './support/server.ts';
import { after, longestWait, openTill, reportWaits } from './support/smallTill.ts';

// Whether a small shop notices what the large one on the same server has open and has stored.

/** How long its till asks and sells, in milliseconds. */
const TIME = 5000;

/** The time of 300,000 sales. */
const DASHBOARD = '/api/dashboard/admin/stats?type=range&startDate=2026-05-01&endDate=2026-12-05';
const LONG_RECORDS = ['/api/quotations?search=nothing', '/api/quotations?limit=100'];

await onBothDatabases(async name => {
  const till = await openTill();
  await longestWait(till, after(TIME));
  const quiet = await longestWait(till, after(TIME));

  await signIn();
  const dashboards = Array.from({ length: 10 }, () => startReading([DASHBOARD]));
  const lists = Array.from({ length: 4 }, () => startReading(LONG_RECORDS));
  await signIn(till.owner);
  // Until all of them are at it.
  await pause(3000);
  const busy = await longestWait(till, after(TIME));
  await Promise.all([...dashboards, ...lists].map(reader => reader.terminate()));

  reportWaits(`${name}: beside ten dashboards and the long records of another company`, busy, quiet);
});
