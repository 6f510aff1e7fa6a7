import { vi } from 'vitest';

const now = performance.now.bind(performance);
let passed = 0;
vi.spyOn(performance, 'now').mockImplementation(() => now() + passed);

/** Advances the server's monotonic clock. The date and time stay as they are. */
export function letMinutesPass(minutes: number) {
  passed += minutes * 60_000;
}
