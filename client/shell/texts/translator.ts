import type * as entrance from './es/entrance.ts';
import type * as shop from './es/shop.ts';

/** All texts, by section. The Spanish ones say which there are; a text missing in English is a type error. */
export type Dictionary = typeof entrance & typeof shop;

type Path<Group> = {
  [Name in keyof Group & string]: Group[Name] extends string ? Name : `${Name}.${Path<Group[Name]>}`;
}[keyof Group & string];

/** Where a text stands: "auth.login.title". */
export type TextKey = Path<Dictionary>;

export type Translate = (key: TextKey, values?: Record<string, string | number | null | undefined>) => string;

const PLACES = /{{(\w+)}}/g;

const fill = (text: string, values: Parameters<Translate>[1] = {}) =>
  text.replace(PLACES, (_, name) => String(values[name] ?? ''));

/** Finds texts and puts the values in their places: {{name}}. */
export function translator(dictionary: object): Translate {
  return (key, values) => fill(find(dictionary, key) ?? key, values);
}

/** A message in other words, where they are known. What stands in its places is taken over. */
export function reword(message: string, known: Record<string, string> = {}): string {
  for (const [pattern, words] of Object.entries(known)) {
    const found = new RegExp(`^${pattern.replace('.', '\\.').replace(PLACES, '(?<$1>.+)')}$`).exec(message);
    if (found) return fill(words, found.groups);
  }
  return message;
}

export function find(dictionary: object, path: string): string | undefined {
  let found: unknown = dictionary;
  for (const name of path.split('.')) found = Object(found)[name];
  return typeof found === 'string' ? found : undefined;
}
