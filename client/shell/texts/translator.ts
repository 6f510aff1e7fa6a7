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

/** Finds texts and puts the values in their places: {{name}}. */
export function translator(dictionary: object): Translate {
  return (key, values = {}) =>
    (find(dictionary, key) ?? key).replace(/{{(\w+)}}/g, (_, name) => String(values[name] ?? ''));
}

export function find(dictionary: object, path: string): string | undefined {
  let found: unknown = dictionary;
  for (const name of path.split('.')) found = Object(found)[name];
  return typeof found === 'string' ? found : undefined;
}
