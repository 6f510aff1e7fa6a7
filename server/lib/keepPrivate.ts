import { chmodSync, statSync } from 'node:fs';

/** Takes files and folders away from the machine's other accounts. */
export function keepPrivate(...paths: string[]) {
  for (const path of paths) {
    try {
      chmodSync(path, statSync(path).mode & 0o700);
    } catch {
      // It is not there, or belongs to somebody else, who decides who may read it.
    }
  }
}
