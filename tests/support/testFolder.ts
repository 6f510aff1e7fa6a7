import { chmodSync, existsSync, mkdtempSync, rmSync, statfsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Creates the temporary folder of this test run and makes it the default for all processes. It is deleted at exit. */
export default function makeTestFolder() {
  // Other global setups call this too, in any order.
  if (process.env.TEST_FOLDER) return;
  const folder = mkdtempSync(join(hasFreeSpace(MEMORY_FOLDER) ? MEMORY_FOLDER : tmpdir(), 'vantiro-tests-'));
  // Windows reads TEMP in place of TMPDIR.
  Object.assign(process.env, { TEST_FOLDER: folder, TMPDIR: folder, TEMP: folder });
  // Some tests run processes as another user, who needs access.
  chmodSync(folder, 0o755);
  process.once('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
}

/** In-memory file system of Linux: databases there do not wait for a disk. In containers it often has only 64 MB. */
const MEMORY_FOLDER = '/dev/shm';

function hasFreeSpace(folder: string) {
  if (!existsSync(folder)) return false;
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize > 1024 ** 3;
}
