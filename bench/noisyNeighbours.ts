import { setTimeout as pause } from 'node:timers/promises';
import { onBothDatabases } from './support/bothDatabases.ts';
import { startReading } from './support/compareSaleTimes.ts';
import { openHostileCompany } from './support/hostileCompany.ts';
import { medianBy, report } from './support/measure.ts';
import { send, signIn } from './support/server.ts';
import {
  longestWait,
  openTill,
  reportWaits,
  stopAfter,
  type Till,
  tillRequestsOf,
  timesOf,
} from './support/smallTill.ts';

// Noisy-neighbour benchmark: response times of a small shop while other companies load the same server.

/** Duration of a measurement, in milliseconds. */
const MEASURING_MS = 5000;
/** Longer beside the hostile companies, because their searches take seconds. */
const LONG_MEASURING_MS = 20_000;

/** Covers 300,000 sales. */
const DASHBOARD = '/api/dashboard/admin/stats?type=range&startDate=2026-05-01&endDate=2026-12-05';
const LONG_RECORDS = ['/api/quotations?search=nothing', '/api/quotations?limit=100'];

const HOSTILE_COMPANIES = 6;
/** Pause between two requests of a user, in milliseconds. */
const USER_PAUSE_MS = 200;
/** Allowed wait beside the hostile companies, in milliseconds. */
const MAX_WAIT_MS = { till: 2000, lists: 3000, dashboard: 5000 };

/** Lists of a few rows, and the allowed wait for both while the hostile companies only search, in milliseconds. */
const SHORT_LISTS = ['/api/pos-terminals', '/api/clients'];
const MAX_SHORT_WAIT_MS = { SQLite: 1500, MariaDB: 4000 };

await onBothDatabases(async name => {
  const till = await openTill();
  await longestWait(till, stopAfter(MEASURING_MS));
  const quiet = await longestWait(till, stopAfter(MEASURING_MS));

  await signIn();
  const dashboards = Array.from({ length: 10 }, () => startReading([DASHBOARD]));
  const lists = Array.from({ length: 4 }, () => startReading(LONG_RECORDS));
  await signIn(till.owner);
  // Waits until all readers are running.
  await pause(3000);
  const busy = await longestWait(till, stopAfter(MEASURING_MS));
  await Promise.all([...dashboards, ...lists].map(reader => reader.terminate()));

  reportWaits(`${name}: beside ten dashboards and the long records of another company`, busy, quiet);
  await compareBesideHostileCompanies(name, till);
});

/** Compares a till and the users of its shop on an idle server and beside hostile companies. */
async function compareBesideHostileCompanies(name: 'SQLite' | 'MariaDB', till: Till) {
  const idle = await timesOfAll(till, MEASURING_MS);
  const companies = [];
  for (let number = 0; number < HOSTILE_COMPANIES; number += 1) {
    companies.push(await openHostileCompany(`worst-${number}-${Date.now()}@shop.co`));
  }
  await signIn(till.owner);
  const searches = companies.map(begin => begin('searches'));
  await pause(3000);
  const longest = Math.max(...(await timesOf([openShortLists], stopAfter(MEASURING_MS), USER_PAUSE_MS)));
  await Promise.all(searches.map(worker => worker.terminate()));
  report(
    `${name}: while ${HOSTILE_COMPANIES} companies search long notes, a user who opens two short lists waits ` +
      `${longest.toFixed(0)} ms at most (allowed ${MAX_SHORT_WAIT_MS[name]})`,
    longest <= MAX_SHORT_WAIT_MS[name],
  );

  const workers = companies.map(begin => begin('everything'));
  await pause(3000);
  const busy = await timesOfAll(till, LONG_MEASURING_MS);
  await Promise.all(workers.map(worker => worker.terminate()));

  for (const [asker, who] of [
    ['till', 'a till'],
    ['lists', 'a user who opens lists'],
    ['dashboard', 'a user who opens the dashboard'],
  ] as const) {
    const [usual, floor] = [busy[asker], idle[asker]].map(times => medianBy(times, time => time)) as [
      number,
      number,
    ];
    const longest = Math.max(...busy[asker]);
    report(
      `${name}: beside ${HOSTILE_COMPANIES} companies that do their worst, ${who} waits ${(usual / floor).toFixed(1)} ` +
        `times as long as on an idle server (${usual.toFixed(0)} ms against ${floor.toFixed(0)} ms), and ` +
        `${longest.toFixed(0)} ms at most (allowed ${MAX_WAIT_MS[asker]})`,
      longest <= MAX_WAIT_MS[asker],
    );
  }
}

async function openShortLists() {
  for (const path of SHORT_LISTS) await send('GET', path);
}

async function timesOfAll(shop: Till, time: number) {
  const questions = tillRequestsOf(shop);
  const [till, lists, dashboard] = await Promise.all([
    timesOf(questions.till, stopAfter(time), USER_PAUSE_MS),
    timesOf(questions.lists, stopAfter(time), USER_PAUSE_MS),
    timesOf(questions.dashboard, stopAfter(time), USER_PAUSE_MS),
  ]);
  return { till, lists, dashboard };
}
