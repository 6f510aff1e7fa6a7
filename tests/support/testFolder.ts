import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Holds the files of all tests, and goes with them. */
export default function makeTestFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-tests-'));
  process.env.TEST_FOLDER = folder;
  const remove = () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  // An interrupted run never comes to its end.
  process.once('exit', remove);
  return remove;
}
