import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { ROOT } from './root.ts';

type Environment = Record<string, string | undefined>;

/** Output that ends the wait for the start. On phones, the process stays alive after a failed start. */
const STARTED = /running at|Failed to start/;

/** A server in a separate process, as in an installation. */
export interface ServerProcess {
  address: string;
  process: ChildProcess;
  /** Standard output and standard error so far. */
  output(): string;
  /** Ends the process with SIGKILL: no cleanup runs. */
  kill(): Promise<void>;
}

/** Runs an entry file until the process exits. Returns its exit status and output. */
export async function runEntry(entry: string, environment: Environment) {
  const { child, output } = spawnEntry(entry, environment);
  const [status] = await once(child, 'close');
  return { status: status as number, output: output() };
}

/** Starts a server process and waits until it listens, or until it reports a failed start. Needs `PORT`. */
export async function startServer(
  environment: Environment,
  entry = 'server/bin/www.ts',
): Promise<ServerProcess> {
  const { child, output } = spawnEntry(entry, environment);
  while (!STARTED.test(output())) {
    if (child.exitCode !== null) throw new Error(`The server ended: ${output()}`);
    await pause(5);
  }
  return {
    address: `http://127.0.0.1:${environment.PORT}`,
    process: child,
    output,
    async kill() {
      const ended = once(child, 'close');
      child.kill('SIGKILL');
      await ended;
    },
  };
}

function spawnEntry(entry: string, environment: Environment) {
  const { PATH = '', NODE_COMPILE_CACHE } = process.env;
  const env = {
    PATH,
    NODE_COMPILE_CACHE,
    RUN_MODE: 'test',
    JWT_SECRET: 'secret',
    CREDENTIALS_KEY: 'key',
    ...environment,
    // The message that ends the wait for the start has this level.
    LOG_LEVEL: 'INFO',
  };
  const child = spawn(process.execPath, [resolve(ROOT, entry)], { env });
  let text = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', chunk => (text += chunk));
  return { child, output: () => text };
}
