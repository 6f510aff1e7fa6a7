import { HttpError } from './errors.ts';
import { LONGEST_TEXT } from './model/column.ts';

const MOST_IN_A_LIST = 1000;
/** Some lists hold lists, such as people with what each of them may do. */
const MOST_IN_ALL_LISTS = 10_000;

const MOST_VALUES = 50_000;

const refusal = () => new HttpError(400, 'These are too many entries at once. Send them in parts');

const [COMMA, BRACE, BRACKET] = Buffer.from(',{[');

/** Refuses JSON that would keep the shop busy while it is read: a million names take seconds, a long text does not. */
export function requireFewValues(json: Buffer) {
  let values = 0;
  for (let index = 0; index < json.length; index += 1) {
    const sign = json[index];
    // One of them stands before every value of a record or a list.
    if (sign === COMMA || sign === BRACE || sign === BRACKET) values += 1;
  }
  if (values > MOST_VALUES) throw refusal();
}

const isLong = (value: unknown) => typeof value === 'string' && value.length > LONGEST_TEXT;

/**
 * Refuses what would keep the shop busy entry by entry, for no till and no form has as much to send at once; and a text
 * that no column takes, before anybody looks at its letters: some do so more than once.
 */
export function requireUsualSizes(sent: unknown) {
  let entries = 0;
  // Grows while it is walked: a function that calls itself would end where strangers nest a value very deep.
  const members: [name: string, value: unknown][] = [['', sent]];
  for (const [name, value] of members) {
    if (isLong(name) || isLong(value)) {
      throw new HttpError(400, `Validation failed: ${name.slice(0, 100)} is too long`);
    }
    if (typeof value !== 'object') continue;
    const isList = Array.isArray(value);
    if (isList) entries += value.length;
    if ((isList && value.length > MOST_IN_A_LIST) || entries > MOST_IN_ALL_LISTS) throw refusal();
    // An entry of a list goes by the name of the list.
    for (const [own, member] of Object.entries(value ?? {})) members.push([isList ? name : own, member]);
  }
}
