/*
 * Requests /health again and again, first during an idle second and then while twenty registered
 * users log in, and compares the 99th percentiles. healthTimes takes the load as a promise and
 * samples until it settles, so both phases are measured in the same way.
 */
import { performance } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { report } from './support/measure.ts';
import { post, server } from './support/server.ts';

// Response time of the server while many users sign in, which is expensive because of the password hashes.

const PEOPLE = 20;
const ROUNDS = 10;
const MAX_HEALTH_MS = 20;

const people = Array.from({ length: PEOPLE }, (_, number) => ({
  email: `p${number}@shop.co`,
  password: 'secret-1',
}));
// One after another and awaited, so that no registration is still running during the idle phase.
for (const person of people)
  await post('/api/auth/register', { ...person, username: person.email, full_name: 'Somebody' });

const idle = await healthTimes(pause(1000));
/**
 * Starts at once and isn't awaited here, so that healthTimes runs beside it. Twenty logins run at
 * a time, 200 in all.
 */
const signingIn = (async () => {
  for (let round = 0; round < ROUNDS; round += 1)
    await Promise.all(people.map(person => post('/api/auth/login', person)));
})();
const busy = await healthTimes(signingIn);
await server.kill();

const [floor, spent] = [percentile99(idle), percentile99(busy)];
report(
  `/health while ${PEOPLE} people sign in: ${spent.toFixed(1)} ms at the 99th percentile (at most ${MAX_HEALTH_MS}), ` +
    `${(spent / floor).toFixed(1)} times that of an idle server`,
  spent <= MAX_HEALTH_MS,
);

/** Response times of /health, requested repeatedly until the work is done. */
async function healthTimes(work: Promise<unknown>): Promise<number[]> {
  const times: number[] = [];
  let isDone = false;
  work.finally(() => {
    isDone = true;
  });
  while (!isDone) {
    const start = performance.now();
    await (await fetch(`${server.address}/health`)).text();
    times.push(performance.now() - start);
    await pause(2);
  }
  await work;
  return times;
}

function percentile99(times: number[]): number {
  // Of 200 sorted samples this takes index 198, the second highest; of 50 it takes index 49, the
  // highest.
  return times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.99)] as number;
}
