/*
 * Checks what the server writes to its log: which levels are printed and where, how entries and
 * texts are formed, and how lines get the request and user they belong to. The console is replaced
 * by mocks, whose recorded calls are compared. The last test checks that the log context does not
 * keep a finished request in memory.
 */
import { AsyncResource } from 'node:async_hooks';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterEach, expect, test, vi } from 'vitest';
import {
  addUserToLogContext,
  formatLogText,
  Logger,
  replaceConsole,
  withLogContext,
} from '../../server/utils/logger.ts';

afterEach(() => vi.restoreAllMocks());

/**
 * Runs `use` with a logger of the given level and returns the parsed JSON entries, separated by
 * the console method that received them.
 */
function printedBy(use: (logger: Logger) => void, level: string) {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const log = vi.spyOn(console, 'log').mockReturnValue();
  use(new Logger(level));
  const read = ({ mock }: typeof error) => mock.calls.map(([entry]) => JSON.parse(entry));
  return { error: read(error), log: read(log) };
}

// Errors and warnings go to `console.error`, the rest to `console.log`. The case of the level does
// not matter, and an unknown one such as "loud" works like "info".
test.each([
  { level: 'error', errors: ['ERROR'], others: [] },
  { level: 'Warn', errors: ['ERROR', 'WARN'], others: [] },
  { level: 'loud', errors: ['ERROR', 'WARN'], others: ['INFO'] },
  { level: 'DEBUG', errors: ['ERROR', 'WARN'], others: ['INFO', 'DEBUG'] },
])('the log level "$level" prints $errors and $others', ({ level, errors, others }) => {
  const printed = printedBy(logger => {
    for (const method of ['error', 'warn', 'info', 'debug'] as const) logger[method]('A sale');
  }, level);
  expect(printed.error.map(entry => entry.level)).toEqual(errors);
  expect(printed.log.map(entry => entry.level)).toEqual(others);
});

test('an entry lists its metadata last, and metadata replace fields of the same name', () => {
  const { log } = printedBy(logger => logger.info('A sale', { method: 'POST', level: 'OTHER' }), 'info');
  expect(Object.keys(log[0])).toEqual(['timestamp', 'level', 'message', 'method']);
  expect(log[0].level).toBe('OTHER');
});

test.each([
  ['a refusal', 'No column "a\n127.0.0.1 - - GET"', 'No column "a\n  127.0.0.1 - - GET"'],
  [
    'a failure',
    Object.assign(new Error(), { stack: 'Error: a\rGET\n    at work' }),
    'Error: a\\x0dGET\n    at work',
  ],
  ['a record', { name: '\u001b[2K\nGET' }, "{ name: '\\x1B[2K\\nGET' }"],
])('%s cannot start a log line with text from a request', (_what, part, line) => {
  // Line breaks in a string are followed by an indentation, and a carriage return in a stack is
  // written as visible text, so text from a request never begins at the start of a line.
  expect(formatLogText('Failed:', part)).toBe(`Failed: ${line}`);
});

test('with the log level "error" only errors are printed, each with its time, request and user', () => {
  const { log, warn, error } = console;
  const print = vi.fn();
  // The mocks are set before `replaceConsole`, so that the replaced methods print through them.
  // `restoreAllMocks` does not undo these assignments, so the originals are put back by hand
  // below.
  Object.assign(console, { log: print, warn: print, error: print });
  replaceConsole();
  const request = { method: 'PUT', originalUrl: '/api/users/%d?name=Eva', ip: '10.0.0.7' };
  withLogContext(request as never, {} as never, () => {
    addUserToLogContext({ user_id: 4, company_id: 2 });
    console.log('Found');
    console.warn('Refused');
    console.error('Failed:', 'No column "a');
  });
  Object.assign(console, { log, warn, error });
  // The query of the address is missing from the line, and the `%d` in the path is printed
  // unchanged.
  expect(print.mock.calls.map(([, line]) => line.replace(/^[-\d]+T[:.\d]+Z /, ''))).toEqual([
    'PUT /api/users/%d by user 4 of company 2 at 10.0.0.7: Failed: No column "a',
  ]);
});

test('a database connection that stays open does not keep the request that opened it in memory', async () => {
  // The request is created in a function of its own, so that no variable of the test refers to it
  // afterwards. An `AsyncResource` keeps the async context in which it was created, as a real
  // connection would.
  const openConnection = () => {
    const request = { method: 'POST', originalUrl: '/api/products', ip: '10.0.0.7', body: {} };
    const connections: AsyncResource[] = [];
    withLogContext(request as never, {} as never, () => connections.push(new AsyncResource('Connection')));
    return { connections, request: new WeakRef(request) };
  };
  setFlagsFromString('--expose-gc');
  // The flag is set while the process runs, so `gc` is taken from a new context, whose globals are
  // created after it.
  const collectGarbage: () => void = runInNewContext('gc');
  const { connections, request } = openConnection();
  // A new `WeakRef` keeps its target until the next task.
  await new Promise(setImmediate);
  collectGarbage();
  expect(request.deref()).toBeUndefined();
  // Using the connections here also keeps them alive during the collection, without which the test
  // would prove nothing.
  expect(connections).toHaveLength(1);
});
