/** Access to `localStorage`. If a browser refuses it, the client works, but forgets its settings at the next start. */

export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Parses stored JSON; null if it is missing or damaged. */
export function parseStored(text: string | null) {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/** All stored keys with the prefix. */
export function storedKeys(prefix: string): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
    return keys.filter(key => key.startsWith(prefix));
  } catch {
    return [];
  }
}

/** Stores a value, or removes it if it is null. False if the storage refused. */
export function store(key: string, value: string | null): boolean {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** Reads a value that only this window has. A window that this one opens begins with a copy. */
export function readOfWindow(key: string): string | null {
  try {
    return sessionStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Stores a value for this window only. It survives a reload, but not a restart of the browser. */
export function storeForWindow(key: string, value: string) {
  try {
    sessionStorage.setItem(key, value);
  } catch {
    // The window remembers nothing after a reload.
  }
}
