import { vi } from 'vitest';

const now = performance.now.bind(performance);
let passed = 0;
vi.spyOn(performance, 'now').mockImplementation(() => now() + passed);

/** For the server so many minutes have passed, whatever any clock on the wall says. */
export function letMinutesPass(minutes: number) {
  passed += minutes * 60_000;
}
