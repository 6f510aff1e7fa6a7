import { chmodSync, existsSync, mkdtempSync, rmSync, statfsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Holds all that the tests write, and goes with them. */
export default function makeTestFolder() {
  // Whatever prepares something else may need it first.
  if (process.env.TEST_FOLDER) return;
  const folder = mkdtempSync(join(hasRoom(MEMORY) ? MEMORY : tmpdir(), 'vantiro-tests-'));
  // Windows takes the second one.
  Object.assign(process.env, { TEST_FOLDER: folder, TMPDIR: folder, TEMP: folder });
  // Some tests act as another user.
  chmodSync(folder, 0o755);
  process.once('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
}

/** A folder of Linux in which many databases wait for no disk. Containers often give it 64 MB. */
const MEMORY = '/dev/shm';

function hasRoom(folder: string) {
  if (!existsSync(folder)) return false;
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize > 1024 ** 3;
}
