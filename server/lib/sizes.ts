import { HttpError } from './errors.ts';
import { LONGEST_TEXT } from './model/column.ts';

/** Entries of a list, or names of a record. */
const MOST_IN_ONE = 1000;
/** Some lists hold lists, such as people with what each of them may do. */
const MOST_IN_ALL_LISTS = 10_000;

const MOST_VALUES = 50_000;

const refusal = () => new HttpError(400, 'These are too many entries at once. Send them in parts');

const [QUOTE, ESCAPE, COMMA, BRACE, BRACKET, END_OF_RECORD, END_OF_LIST] = Buffer.from('"\\,{[}]');

/** Refuses JSON that would keep the shop busy while it is read: a million names take seconds, a long text does not. */
export function requireFewValues(json: Buffer) {
  let values = 0;
  let isText = false;
  /** How many there are in each record or list that is open, the innermost one last. */
  const members: number[] = [];
  const count = (own: number) => {
    values += 1;
    members.push(own);
    if (own > MOST_IN_ONE || values > MOST_VALUES) throw refusal();
  };
  for (let index = 0; index < json.length; index += 1) {
    const sign = json[index];
    if (sign === QUOTE) isText = !isText;
    else if (isText) index += sign === ESCAPE ? 1 : 0;
    else if (sign === BRACE || sign === BRACKET) count(1);
    else if (sign === COMMA) count((members.pop() ?? 0) + 1);
    else if (sign === END_OF_RECORD || sign === END_OF_LIST) members.pop();
  }
}

const isLong = (value: unknown) => typeof value === 'string' && value.length > LONGEST_TEXT;

/**
 * Refuses what would keep the shop busy entry by entry, for no till and no form has as much to send at once; and a text
 * that no column takes, before anybody looks at its letters: some do so more than once.
 */
export function requireUsualSizes(sent: unknown) {
  let entries = 0;
  // Grows while it is walked: a function that calls itself would end where strangers nest a value very deep.
  const holders: [name: string, holder: object][] = [['', { '': sent }]];
  for (const [name, holder] of holders) {
    const isList = Array.isArray(holder);
    const members = Object.entries(holder);
    if (isList) entries += holder.length;
    if (members.length > MOST_IN_ONE || entries > MOST_IN_ALL_LISTS) throw refusal();
    for (const [own, member] of members) {
      // An entry of a list goes by the name of the list.
      const called = isList ? name : own;
      if (isLong(called) || isLong(member)) {
        throw new HttpError(400, `Validation failed: ${called.slice(0, 100)} is too long`);
      }
      if (typeof member === 'object' && member !== null) holders.push([called, member]);
    }
  }
}
