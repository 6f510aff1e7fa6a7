import { HttpError } from './errors.ts';
import { LONGEST_TEXT } from './model/column.ts';

const isLong = (value: unknown) => typeof value === 'string' && value.length > LONGEST_TEXT;

/** Refuses a text that no column takes, before anybody looks at its letters: some do so more than once. */
export function requireShortTexts(sent: unknown) {
  const members: [name: string, value: unknown][] = [['', sent]];
  for (const [name, value] of members) {
    if (isLong(name) || isLong(value)) {
      throw new HttpError(400, `Validation failed: ${name.slice(0, 100)} is too long`);
    }
    if (typeof value !== 'object') continue;
    // An entry of a list goes by the name of the list.
    for (const [own, member] of Object.entries(value ?? {})) {
      members.push([Array.isArray(value) ? name : own, member]);
    }
  }
}
