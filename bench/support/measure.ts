import { performance } from 'node:perf_hooks';

/** Average time of a call, in microseconds. */
export async function timeOf(calls: number, work: (call: number) => unknown): Promise<number> {
  const start = performance.now();
  for (let call = 0; call < calls; call += 1) await work(call);
  return ((performance.now() - start) * 1000) / calls;
}

interface Comparison {
  name: string;
  /** Baseline: the least that the work can cost. */
  floor: (call: number) => unknown;
  work: (call: number) => unknown;
  calls: number;
  /** Maximum ratio of work to baseline. */
  maxRatio: number;
}

/**
 * Compares a function with its baseline by their median ratio. Alternates between them, because other processes may
 * disturb the machine.
 */
export async function compareWithBaseline({ name, floor, work, calls, maxRatio }: Comparison): Promise<void> {
  const rounds = [];
  for (let round = 0; round < 9; round += 1) {
    const [least, spent] = [await timeOf(calls, floor), await timeOf(calls, work)];
    rounds.push({ least, spent, ratio: spent / least });
  }
  const { least, spent, ratio } = medianBy(rounds, round => round.ratio);
  const times = `${spent.toFixed(1)} µs against ${least.toFixed(1)} µs`;
  report(`${name}: ${ratio.toFixed(2)} times the floor (at most ${maxRatio}), ${times}`, ratio <= maxRatio);
}

/** Prints a result. A failed one sets the exit code. */
export function report(line: string, isGood: boolean): void {
  console.log(`${isGood ? '✓' : '✗'} ${line}`);
  if (!isGood) process.exitCode = 1;
}

export function medianBy<Item>(items: Item[], measure: (item: Item) => number): Item {
  const sorted = items.toSorted((a, b) => measure(a) - measure(b));
  return sorted[Math.floor(sorted.length / 2)] as Item;
}
