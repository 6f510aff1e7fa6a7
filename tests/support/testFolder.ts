import { chmodSync, existsSync, mkdtempSync, rmSync, statfsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Holds all that the tests write, and goes with them. */
export default function makeTestFolder() {
  const folder = mkdtempSync(join(hasRoom(MEMORY) ? MEMORY : tmpdir(), 'vantiro-tests-'));
  // Windows takes the second one.
  Object.assign(process.env, { TMPDIR: folder, TEMP: folder });
  // Some tests act as another user.
  chmodSync(folder, 0o755);
  const remove = () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  // An interrupted run never comes to its end.
  process.once('exit', remove);
  return remove;
}

/** A folder of Linux in which many databases wait for no disk. Containers often give it 64 MB. */
const MEMORY = '/dev/shm';

function hasRoom(folder: string) {
  if (!existsSync(folder)) return false;
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize > 1024 ** 3;
}
