import { createStore } from '../store.ts';
import * as spanishEntrance from './es/entrance.ts';
import { type Language, persistLanguage } from './language.ts';
import { type Dictionary, reword, type Translate, translator } from './translator.ts';

interface Volumes {
  entrance: () => Promise<typeof spanishEntrance>;
  shop: () => Promise<typeof import('./es/shop.ts')>;
}

/** What is needed before sign-in, and what after it, each loaded in the language that is spoken. */
const volumes: Record<Language, Volumes> = {
  es: { entrance: async () => spanishEntrance, shop: () => import('./es/shop.ts') },
  en: { entrance: () => import('./en/entrance.ts'), shop: () => import('./en/shop.ts') },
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
let shopIsOpen = false;

/** The texts of every screen; it is drawn again when the language changes. */
export const useTexts = texts.use;

/** The same for code that is no component. */
export const currentTexts = texts.get;

export async function setLanguage(language: Language) {
  const { entrance, shop } = volumes[language];
  texts.set(textsOf({ ...(await entrance()), ...(shopIsOpen && (await shop())) }, language));
  persistLanguage(language);
}

/** Loads the texts of the signed-in screens, before the first of them shows. */
export async function openShopTexts() {
  shopIsOpen = true;
  await setLanguage(currentTexts().language);
}
