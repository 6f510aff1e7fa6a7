import { createStore } from '../store.ts';
import * as spanishEntrance from './es/entrance.ts';
import { type Language, persistLanguage } from './language.ts';
import { type Dictionary, reword, type Translate, translator } from './translator.ts';

const spanish = {
  entrance: async () => spanishEntrance,
  device: () => import('./es/device.ts'),
  shop: () => import('./es/shop.ts'),
};

/** What everybody needs, what connects a device, and what is needed after sign-in, each in the language that is spoken. */
const volumes: Record<Language, typeof spanish> = {
  es: spanish,
  en: {
    entrance: () => import('./en/entrance.ts'),
    device: () => import('./en/device.ts'),
    shop: () => import('./en/shop.ts'),
  },
};

interface Texts {
  t: Translate;
  /** A message of the server in the user's language, where the client knows it. */
  explain: (message: string) => string;
  /** A thing that the server calls by an English name. */
  wordFor: (name: string) => string;
  language: Language;
}

const textsOf = (dictionary: Partial<Dictionary>, language: Language): Texts => ({
  t: translator(dictionary),
  explain: message => reword(message, { ...dictionary.serverMessages, ...dictionary.refusals }),
  wordFor: name => dictionary.serverWords?.[name] ?? name,
  language,
});

const texts = createStore(textsOf(spanishEntrance, 'es'));
const opened = new Set<'device' | 'shop'>();

/** The texts of every screen; it is drawn again when the language changes. */
export const useTexts = texts.use;

/** The same for code that is no component. */
export const currentTexts = texts.get;

/** The language that was chosen last; its texts may still be on their way. */
let chosen: Language = 'es';

export async function setLanguage(language: Language): Promise<void> {
  chosen = language;
  await speakChosen().catch(error => {
    chosen = currentTexts().language;
    throw error;
  });
}

async function speakChosen(): Promise<void> {
  const language = chosen;
  const { entrance, ...others } = volumes[language];
  const names = [...opened];
  const loaded = await Promise.all([entrance(), ...names.map(name => others[name]())]);
  // Somebody has chosen again meanwhile, or another volume was opened, and its texts would be lost.
  if (language !== chosen || opened.size > names.length) return speakChosen();
  texts.set(textsOf(Object.assign({}, ...loaded), language));
  persistLanguage(language);
}

/** Loads the texts of some screens, before the first of them shows. */
export async function openTexts(volume: 'device' | 'shop') {
  opened.add(volume);
  await speakChosen();
}
