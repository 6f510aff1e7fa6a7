import { readStored, store } from '../storage.ts';

export type Language = 'es' | 'en';

/** Both are always written together. */
const languageStorageKeys = ['language', 'lang'];

/** The language of codes such as "es-CO" or "EN_gb"; none for one that the client does not speak. */
function normalizeLanguage(code: string | null): Language | undefined {
  const [language] = (code ?? '').trim().toLowerCase().split(/[-_]/);
  return language === 'es' || language === 'en' ? language : undefined;
}

/** The language chosen on this device, Spanish until somebody chooses. */
export function storedLanguage(): Language {
  return languageStorageKeys.map(key => normalizeLanguage(readStored(key))).find(Boolean) ?? 'es';
}

export function persistLanguage(language: Language) {
  for (const key of languageStorageKeys) store(key, language);
  document.documentElement.lang = language;
}
