import { onTestFinished, vi } from 'vitest';

/**
 * Freezes the clock until the test has finished, or until the given hook runs. For tests that sell and then read the sales
 * of the day: otherwise midnight could come in between.
 */
export function freezeClock(until: (end: () => void) => void = onTestFinished) {
  vi.useFakeTimers({ toFake: ['Date'] });
  until(() => void vi.useRealTimers());
}
