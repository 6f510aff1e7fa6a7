/** The device's storage. A browser may refuse it; the client then forgets at the next start, but works. */

export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** What a stored text holds; null where there is none, and where it is damaged. */
export function parseStored(text: string | null) {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/** The keys that begin so. */
export function storedKeys(prefix: string): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
    return keys.filter(key => key.startsWith(prefix));
  } catch {
    return [];
  }
}

/** Keeps a value, or forgets it when there is none. Tells whether the device has done it. */
export function store(key: string, value: string | null): boolean {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}
