/*
 * Checks how moments are converted between UTC and the clock of the shop, which is five hours
 * behind UTC unless a setting says otherwise. The same conversion exists in code and as generated
 * SQL, so an in-memory SQLite database runs the SQL and the results are compared. Later tests
 * cover the settings, which are read from the environment at each call and reset after each test.
 */
import { DatabaseSync } from 'node:sqlite';
import { afterEach, expect, test, vi } from 'vitest';
import {
  businessDateTimeSql,
  businessPeriodSql,
  currentTimestampSql,
  formatBusinessDateTime,
  formatBusinessDateTimeForApi,
  normalizeBusinessDateEnd,
  normalizeBusinessDateTime,
} from '../../server/utils/businessTime.ts';

const sqlite = new DatabaseSync(':memory:');

afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

// 24-hour formats can write midnight as 24:00:00, which would sort after the other times of the
// day.
test('the shop writes midnight as 00:00:00 of the new day', () => {
  expect(formatBusinessDateTime(new Date('2025-01-01T05:00:00Z'))).toBe('2025-01-01 00:00:00');
  expect(formatBusinessDateTime(new Date('2024-03-01T03:04:05Z'))).toBe('2024-02-29 22:04:05');
});

/**
 * A time without an offset is already that of the shop and is only brought into one form; one with
 * an offset is converted. For example, 22:30+02:00 is 20:30 UTC and so 15:30 in the shop.
 * Fractions of a second are cut off, not rounded: .999 does not add a second.
 */
const STORED = [
  ['2026-03-10 22:30:00', '2026-03-10 22:30:00'],
  ['2026-03-10 22:30:00.250', '2026-03-10 22:30:00'],
  ['2026-03-10T22:30:00', '2026-03-10 22:30:00'],
  ['2026-03-10 22:30', '2026-03-10 22:30:00'],
  ['2026-03-10T22:30:00.000Z', '2026-03-10 17:30:00'],
  ['2026-03-10 22:30:00.000 +00:00', '2026-03-10 17:30:00'],
  ['2026-03-11 02:30:00.999 +00:00', '2026-03-10 21:30:00'],
  ['2026-03-10T22:30:00-05:00', '2026-03-10 22:30:00'],
  ['2026-03-10 22:30:00.000 -05:00', '2026-03-10 22:30:00'],
  ['2026-03-10T22:30+02:00', '2026-03-10 15:30:00'],
] as const;

test.each(STORED)('a stored %s is %s for the shop, in code and in SQL', (stored, expected) => {
  expect(formatBusinessDateTimeForApi(stored)).toBe(expected);
  const sql = `SELECT ${businessDateTimeSql('moment', 'sqlite')} AS time FROM (SELECT ? AS moment)`;
  expect(sqlite.prepare(sql).get(stored)).toEqual({ time: expected });
});

// A date without a time covers the whole day, so only its end differs. With a time, start and end
// are the same moment. Dates are recognised by their form, so 2024-13-45 passes, and other words
// are only trimmed. Null means now, which is 19:00 of the day before at this fixed clock.
test.each([
  ['2024-03-01', '2024-03-01 00:00:00', '2024-03-01 23:59:59'],
  [' 2024-03-01T08:30 ', '2024-03-01 08:30:00', '2024-03-01 08:30:00'],
  ['2024-03-01T13:30:00Z', '2024-03-01 08:30:00', '2024-03-01 08:30:00'],
  ['2024-13-45', '2024-13-45 00:00:00', '2024-13-45 23:59:59'],
  [' tomorrow ', 'tomorrow', 'tomorrow'],
  ['', '2026-01-31 19:00:00', '2026-01-31 19:00:00'],
  [null, '2026-01-31 19:00:00', '2026-01-31 19:00:00'],
])('a period from and to "%s" begins at %s and ends at %s', (given, start, end) => {
  vi.useFakeTimers({ now: new Date('2026-02-01T00:00:00Z') });
  expect([normalizeBusinessDateTime(given), normalizeBusinessDateEnd(given)]).toEqual([start, end]);
});

test('an empty stored time stays empty', () => {
  expect([null, ''].map(formatBusinessDateTimeForApi)).toEqual([null, '']);
});

test('the sales of a day are found by the index, whatever the form of their time', () => {
  sqlite.exec('CREATE TABLE sales (sale_date DATETIME); CREATE INDEX by_date ON sales (sale_date)');
  const insert = sqlite.prepare('INSERT INTO sales VALUES (?)');
  // In UTC, the day of the shop runs from 05:00:00 to 04:59:59 of the next date. The entries are
  // in text order, the order in which the index returns them, because the query has no ORDER BY.
  const ofTheDay = ['2026-03-10 00:00:00', '2026-03-10T05:00:00.000Z', '2026-03-11T04:59:59.000Z'];
  const ofOthers = ['2026-03-09 23:59:59', '2026-03-10T04:59:59.000Z', '2026-03-11 05:00:00.000 +00:00'];
  for (const moment of [...ofTheDay, ...ofOthers]) insert.run(moment);

  const sql = `SELECT sale_date FROM sales WHERE ${businessPeriodSql('sale_date', 'sqlite')}`;
  const day = { from: '2026-03-10 00:00:00', to: '2026-03-10 23:59:59' };
  const found = sqlite.prepare(sql).all(day);
  expect(found.map(row => row.sale_date)).toEqual(ofTheDay);
  const [plan] = sqlite.prepare(`EXPLAIN QUERY PLAN ${sql}`).all(day);
  // SQLite can search the index between two bounds only if the bare column is compared; a function
  // around `sale_date` would force a scan of the whole table.
  expect(plan?.detail).toContain('by_date (sale_date>? AND sale_date<?)');
});

test('the time zone of the shop and that of the database have separate settings', () => {
  vi.stubEnv('LUMIDORA_BUSINESS_TIME_ZONE', '');
  vi.stubEnv('LUMIDORA_TIME_ZONE', 'Europe/Madrid');
  // Madrid is two hours ahead of UTC in July. The SQL for the current time below keeps its own
  // offset of -5 hours.
  expect(formatBusinessDateTime(new Date('2026-07-01T22:30:00Z'))).toBe('2026-07-02 00:30:00');
  expect(currentTimestampSql({ dialect: 'sqlite' })).toBe("datetime('now', '-5 hours')");
  expect(currentTimestampSql({ dialect: 'mysql' })).toBe('NOW()');
});

// SQLite returns NULL for a modifier that it does not understand, so a year in the result proves
// that it was accepted.
test.each(['-6 hours', '+1.5 hours', '-300 minutes', '+05:30'])(
  'the database understands the time modifier %s',
  modifier => {
    vi.stubEnv('LUMIDORA_SQLITE_TIME_MODIFIER', modifier);
    const now = sqlite.prepare(`SELECT ${currentTimestampSql({ dialect: 'sqlite' })} AS time`).get();
    expect(now?.time).toMatch(/^\d{4}-/);
  },
);

// The modifier becomes part of the SQL text and cannot be bound, so other forms throw an error
// that names the setting.
test.each(["-5 hours'); DROP TABLE sales; --", '-5hours', 'tomorrow'])('%s is no time modifier', modifier => {
  vi.stubEnv('LUMIDORA_SQLITE_TIME_MODIFIER', modifier);
  expect(() => currentTimestampSql({ dialect: 'sqlite' })).toThrow('LUMIDORA_SQLITE_TIME_MODIFIER');
});

test.each([
  ['+1.5 hours', '2026-03-10 13:30:00'],
  ['2 hour', '2026-03-10 14:00:00'],
  ['-300 minutes', '2026-03-10 07:00:00'],
])('a phone without time zones uses the modifier %s', (modifier, expected) => {
  vi.stubEnv('LUMIDORA_SQLITE_TIME_MODIFIER', modifier);
  // Without `Intl` no named time zone can be converted, so the fixed offset of the modifier is
  // added to UTC: 12:00 and 1.5 hours give 13:30. A number without a sign counts as plus.
  vi.stubGlobal('Intl', undefined);
  expect(formatBusinessDateTime(new Date('2026-03-10T12:00:00Z'))).toBe(expected);
});
