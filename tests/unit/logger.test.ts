import { afterEach, expect, test, vi } from 'vitest';
import { Logger } from '../../server/utils/logger.ts';

afterEach(() => vi.restoreAllMocks());

function printedBy(use: (logger: Logger) => void, level: string) {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const log = vi.spyOn(console, 'log').mockReturnValue();
  use(new Logger(level));
  const read = ({ mock }: typeof error) => mock.calls.map(([entry]) => JSON.parse(entry));
  return { error: read(error), log: read(log) };
}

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

test('an entry shows its metadata last, and what they call differently in its place', () => {
  const { log } = printedBy(logger => logger.info('A sale', { method: 'POST', level: 'OTHER' }), 'info');
  expect(Object.keys(log[0])).toEqual(['timestamp', 'level', 'message', 'method']);
  expect(log[0].level).toBe('OTHER');
});
