import { Column, LONGEST_TEXT } from './column.ts';

export { NOW } from './column.ts';

export const integer = () => new Column<number, false>({ kind: 'integer' });
/** The key of another record, in the words of people where it is refused. */
export const keyCalled = (name: string) =>
  integer().rule(Number.isInteger, `${name} must be an integer`).min(1, `${name} must be greater than 0`);
export const text = (length: number) => new Column<string, false>({ kind: 'text', length });
/** A text whose length is tested before it is stored. */
export const sized = (least: number, most: number, message?: string) =>
  text(most).length(least, most, message);
export const longText = () => new Column<string, false>({ kind: 'longText' });
export const boolean = () => new Column<boolean, false>({ kind: 'boolean' });
export const date = () => new Column<string, false>({ kind: 'date' });
export const dateTime = () => new Column<string, false>({ kind: 'dateTime' });
/** For `deleted_at`: the record was deleted, and stays for those that refer to it with the rule "keep". */
export const deletedAt = () => dateTime().nullable().hidden();
/** What people have put together. A list may hold a hundred of them. */
export const json = <Value>(length = LONGEST_TEXT) => new Column<Value, false>({ kind: 'json', length });
/** What programs have said to each other. A database server takes no more at once. */
export const largeJson = <Value>() => json<Value>(16_000_000);

export const decimal = (precision: number, scale: number) =>
  new Column<number, false>({ kind: 'decimal', precision, scale });
export const money = () => decimal(15, 2);
/** A stock quantity, an equivalence or a step. */
export const quantity = () => decimal(18, 6);

export const oneOf = <const Word extends string>(...words: Word[]) =>
  new Column<string, false>({ kind: 'enumeration', words }).only(...words);
