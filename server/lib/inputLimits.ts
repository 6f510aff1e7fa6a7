import { HttpError } from './errors.ts';
import { MAX_TEXT_BYTES } from './model/column.ts';

/** Maximum number of entries in one list, or of members in one object. */
const MAX_MEMBERS = 1000;
/** Maximum number of entries in all lists together. Lists may be nested, such as users with their permissions. */
const MAX_LIST_ENTRIES = 10_000;

const MAX_VALUES = 50_000;

/** Maximum length of a text in JSON, where a character can take six bytes, as in "\u00f1". */
const MAX_JSON_TEXT_BYTES = 6 * MAX_TEXT_BYTES;

const refusal = () => new HttpError(400, 'These are too many entries at once. Send them in parts');

const [QUOTE, ESCAPE, COMMA, BRACE, BRACKET, END_OF_RECORD, END_OF_LIST] = Buffer.from('"\\,{[}]');

/**
 * Refuses JSON with too many values or a very long text before parsing it: a million members would block the server for
 * seconds.
 */
export function requireJsonWithinLimits(json: Buffer) {
  let values = 0;
  let isText = false;
  let textStart = 0;
  /** Stack of the member counts of the open objects and lists, the innermost one last. */
  const members: number[] = [];
  const count = (own: number) => {
    values += 1;
    members.push(own);
    if (own > MAX_MEMBERS || values > MAX_VALUES) throw refusal();
  };
  for (let index = 0; index < json.length; index += 1) {
    const character = json[index];
    if (character === QUOTE) {
      if (isText && index - textStart > MAX_JSON_TEXT_BYTES) throw new HttpError(400, 'A text is too long');
      isText = !isText;
      textStart = index;
    } else if (isText) index += character === ESCAPE ? 1 : 0;
    else if (character === BRACE || character === BRACKET) count(1);
    else if (character === COMMA) count((members.pop() ?? 0) + 1);
    else if (character === END_OF_RECORD || character === END_OF_LIST) members.pop();
  }
}

const isLong = (value: unknown) => typeof value === 'string' && value.length > MAX_TEXT_BYTES;

/**
 * Refuses input with more entries than any form or till sends, because processing them would block the server. Also
 * refuses texts that are too long for any column, before validation scans them, perhaps several times.
 */
export function requireWithinLimits(sent: unknown) {
  let entries = 0;
  // A queue that grows during the loop: recursion would overflow the stack on deeply nested input.
  const holders: [name: string, holder: object][] = [['', { '': sent }]];
  for (const [name, holder] of holders) {
    const isList = Array.isArray(holder);
    const members = Object.entries(holder);
    if (isList) entries += holder.length;
    if (members.length > MAX_MEMBERS || entries > MAX_LIST_ENTRIES) throw refusal();
    for (const [own, member] of members) {
      // Error messages name list entries after their list.
      const label = isList ? name : own;
      if (isLong(label) || isLong(member)) {
        throw new HttpError(400, `Validation failed: ${label.slice(0, 100)} is too long`);
      }
      if (typeof member === 'object' && member !== null) holders.push([label, member]);
    }
  }
}
