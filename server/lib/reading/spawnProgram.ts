import { ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';

/** Starts a module of this folder as a child process, which exchanges messages with this one. */
export function spawnProgram(module: string, ...options: string[]): ChildProcess {
  // One thread for the memory management instead of four, because some hosts allow few threads.
  const program = ['--v8-pool-size=1', fileURLToPath(new URL(module, import.meta.url)), ...options];
  try {
    return spawn(process.execPath, program, {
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
