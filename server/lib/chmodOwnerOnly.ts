import { chmodSync, statSync } from 'node:fs';

/** Removes the permissions of all other accounts from files and folders. */
export function chmodOwnerOnly(...paths: string[]) {
  for (const path of paths) {
    try {
      chmodSync(path, statSync(path).mode & 0o700);
    } catch {
      // Ignores missing files and those of another owner.
    }
  }
}
