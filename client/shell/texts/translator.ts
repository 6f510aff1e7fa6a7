import type * as entrance from './es/entrance.ts';
import type * as signedIn from './es/signedIn.ts';

/** All texts, by section. The Spanish ones define the keys; a missing English text is a type error. */
export type Dictionary = typeof entrance & typeof signedIn;

type Path<Group> = {
  [Name in keyof Group & string]: Group[Name] extends string ? Name : `${Name}.${Path<Group[Name]>}`;
}[keyof Group & string];

/** Path of a text, such as "auth.login.title". */
export type TextKey = Path<Dictionary>;

export type Translate = (key: TextKey, values?: Record<string, string | number | null | undefined>) => string;

const PLACEHOLDERS = /{{(\w+)(?:\|(.*?)\|(.*?))?}}/g;

type WriteNumber = (number: number) => string;

const fill = (text: string, writeNumber: WriteNumber, values: Parameters<Translate>[1] = {}) =>
  text.replace(PLACEHOLDERS, (_, name, one, many) => {
    const given = values[name] ?? '';
    const value = typeof given === 'number' ? writeNumber(given) : given;
    return (value === '1' ? one : many) ?? value;
  });

/** Returns a function that finds texts and fills in their placeholders: {{count}} {{count|sale|sales}}. */
export function translator(dictionary: object, writeNumber: WriteNumber): Translate {
  return (key, values) => fill(find(dictionary, key) ?? key, writeNumber, values);
}

/** Translates a message by patterns with placeholders. The values of the placeholders are translated as well. */
export function translateMessage(
  message: string,
  known: Record<string, string>,
  writeNumber: WriteNumber,
): string {
  for (const [pattern, words] of Object.entries(known)) {
    const plain = pattern.replace(/[.()"?]/g, '\\$&').replace(PLACEHOLDERS, '(?<$1>.*)');
    const found = new RegExp(`^${plain}$`, 's').exec(message);
    if (!found) continue;
    const values = Object.entries(found.groups ?? {});
    const translated = values.map(([name, text]) => [name, translateMessage(text, known, writeNumber)]);
    return fill(words, writeNumber, Object.fromEntries(translated));
  }
  // The server writes "2.125", which reads as two thousand in Spanish.
  return /^\d+\.\d+$/.test(message) ? writeNumber(Number(message)) : message;
}

export function find(dictionary: object, path: string): string | undefined {
  let found: unknown = dictionary;
  for (const name of path.split('.')) found = Object(found)[name];
  return typeof found === 'string' ? found : undefined;
}
