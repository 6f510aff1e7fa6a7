import { ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { DatabaseError } from './errors.ts';

/** A program that takes longer to start hangs, for instance because the host allows no more threads. */
const START_TIMEOUT_MS = 10_000;

interface Program {
  /** Path of the module, relative to this one. Its first message tells that it is ready. */
  module: string;
  /** The SQLite file that it reads. */
  filename: string;
}

interface ProgramEvents {
  onReady?: () => void;
  onMessage: (message: unknown) => void;
  onEnd: (error: DatabaseError) => void;
}

/** A child process for reading the database. */
export class ChildProgram<Message extends object | string> {
  protected readonly process: ChildProcess;
  protected readonly hasEnded: Promise<void>;

  constructor(program: Program, { onReady, onMessage, onEnd }: ProgramEvents) {
    this.process = start(program);
    const startTimer = setTimeout(() => this.end(), START_TIMEOUT_MS);
    this.process.once('message', () => {
      clearTimeout(startTimer);
      this.process.on('message', onMessage);
      onReady?.();
    });
    this.hasEnded = new Promise(resolve => {
      const fail = (cause: Error) => {
        clearTimeout(startTimer);
        // The same read can succeed in another process.
        onEnd(new DatabaseError(cause.message, 'SQLITE_BUSY', cause));
        resolve();
      };
      this.process.on('error', fail);
      this.process.on('exit', () => fail(new Error('The process that reads the database has ended')));
    });
  }

  get pid(): number | undefined {
    return this.process.pid;
  }

  send(message: Message) {
    // Without the callback, a process that has just ended would raise an error of its own.
    if (this.process.connected) this.process.send(message, () => {});
  }

  async end() {
    this.process.kill('SIGKILL');
    await this.hasEnded;
  }
}

function start({ module, filename }: Program) {
  try {
    return spawn(process.execPath, [fileURLToPath(new URL(module, import.meta.url)), filename], {
      // Keeps the secrets of the server out of the process.
      env: { NODE_COMPILE_CACHE: process.env.NODE_COMPILE_CACHE },
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      serialization: 'advanced',
      windowsHide: true,
    });
  } catch (error) {
    // Without memory for another process, `spawn` throws. Other failures are events, so this becomes one, too.
    const failed = new ChildProcess();
    process.nextTick(() => failed.emit('error', error));
    return failed;
  }
}
