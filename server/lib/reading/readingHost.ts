import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { batchMessages } from './batchMessages.ts';
import type { HostMessage, HostRequest } from './hostProgram.ts';
import type { ReadingProcess } from './readingProcess.ts';
import { spawnProgram } from './spawnProgram.ts';

/** A host that takes longer to end hangs. */
const CLOSE_TIMEOUT_MS = 5000;

/**
 * Handle of the process that starts the reading processes, because a start blocks the process that does it for 10 to
 * 60 ms. Starts when it is needed.
 */
export class ReadingHost {
  readonly #filename: string;
  readonly #readers = new Map<number, ReadingProcess>();
  readonly send = batchMessages<HostRequest>(requests => {
    // A host that has just replaced another one must not start the readers of that one.
    const current = requests.filter(({ id }) => this.#readers.has(id));
    // Without the callback, a process that has just ended would raise an error.
    if (this.#process?.connected) this.#process.send(current, () => {});
  });
  #process: ChildProcess | undefined;
  #isClosed = false;
  #lastId = 0;

  constructor(filename: string) {
    this.#filename = filename;
  }

  /** Starts a reading process and returns its id. */
  start(reader: ReadingProcess, priority: number): number {
    this.#lastId += 1;
    if (this.#isClosed) {
      process.nextTick(() => reader.abandon('The database is closed'));
      return this.#lastId;
    }
    this.#process ??= this.#spawn();
    this.#readers.set(this.#lastId, reader);
    this.send({ id: this.#lastId, priority });
    return this.#lastId;
  }

  kill() {
    this.#process?.kill('SIGKILL');
  }

  /** Disconnects the process, which then ends the reading processes and itself. */
  async close() {
    this.#isClosed = true;
    if (!this.#process) return;
    // Rejects if the process could not start.
    const end = once(this.#process, 'exit').catch(() => {});
    if (this.#process.connected) this.#process.disconnect();
    const timer = setTimeout(() => this.kill(), CLOSE_TIMEOUT_MS);
    await end;
    clearTimeout(timer);
  }

  #spawn(): ChildProcess {
    const host = spawnProgram('./hostProgram.ts', this.#filename);
    const abandonReaders = (reason: string) => {
      this.#process = undefined;
      for (const reader of this.#readers.values()) reader.abandon(reason);
      this.#readers.clear();
    };
    host.on('message', messages => {
      for (const message of messages as HostMessage[]) this.#receive(message);
    });
    host.on('error', ({ message }) => abandonReaders(message));
    host.on('exit', () => abandonReaders('The process that starts the reading processes has ended'));
    return host;
  }

  #receive(message: HostMessage) {
    this.#readers.get(message.id)?.receive(message);
    if ('end' in message) this.#readers.delete(message.id);
  }
}
