import { setTimeout as pause } from 'node:timers/promises';
import { onBothDatabases } from './support/bothDatabases.ts';
import { startReading } from './support/busyTill.ts';
import { middle, report } from './support/measure.ts';
import { signIn } from './support/server.ts';
import {
  after,
  longestWait,
  openTill,
  questionsOf,
  reportWaits,
  type Till,
  timesOf,
} from './support/smallTill.ts';
import { openWorstCompany } from './support/worstCompany.ts';

// Whether a small shop notices what others on the same server have open, have stored and do.

/** How long its till asks and sells, in milliseconds. */
const TIME = 5000;
/** The same beside the companies that do their worst, whose searches take seconds. */
const LONG_TIME = 20_000;

/** The time of 300,000 sales. */
const DASHBOARD = '/api/dashboard/admin/stats?type=range&startDate=2026-05-01&endDate=2026-12-05';
const LONG_RECORDS = ['/api/quotations?search=nothing', '/api/quotations?limit=100'];

const WORST_COMPANIES = 6;
/** Between two questions of a person beside them, in milliseconds. */
const REST = 200;
/** The longest wait beside them, in milliseconds. */
const MOST_WAIT = { till: 2000, lists: 3000, dashboard: 5000 };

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
  await compareWithWorst(name, till);
});

/** A till and the users of its shop, on an idle server and beside companies that do their worst. */
async function compareWithWorst(name: string, till: Till) {
  const idle = await timesOfAll(till, TIME);
  const companies = [];
  for (let number = 0; number < WORST_COMPANIES; number += 1) {
    companies.push(await openWorstCompany(`worst-${number}-${Date.now()}@shop.co`));
  }
  await signIn(till.owner);
  const workers = companies.map(begin => begin());
  await pause(3000);
  const busy = await timesOfAll(till, LONG_TIME);
  await Promise.all(workers.map(worker => worker.terminate()));

  for (const [asker, who] of [
    ['till', 'a till'],
    ['lists', 'a user who opens lists'],
    ['dashboard', 'a user who opens the dashboard'],
  ] as const) {
    const [usual, floor] = [busy[asker], idle[asker]].map(times => middle(times, time => time)) as [
      number,
      number,
    ];
    const longest = Math.max(...busy[asker]);
    report(
      `${name}: beside ${WORST_COMPANIES} companies that do their worst, ${who} waits ${(usual / floor).toFixed(1)} ` +
        `times as long as on an idle server (${usual.toFixed(0)} ms against ${floor.toFixed(0)} ms), and ` +
        `${longest.toFixed(0)} ms at most (allowed ${MOST_WAIT[asker]})`,
      longest <= MOST_WAIT[asker],
    );
  }
}

async function timesOfAll(shop: Till, time: number) {
  const questions = questionsOf(shop);
  const [till, lists, dashboard] = await Promise.all([
    timesOf(questions.till, after(time), REST),
    timesOf(questions.lists, after(time), REST),
    timesOf(questions.dashboard, after(time), REST),
  ]);
  return { till, lists, dashboard };
}
