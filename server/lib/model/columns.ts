import { roundMoney } from '../../../shared/amounts.ts';
import { Column, MAX_TEXT_BYTES } from './column.ts';

export { NOW } from './column.ts';

export const integer = () => new Column<number, false>({ kind: 'integer' });
/** Key of another record, with a readable label for error messages. */
export const labeledKey = (name: string) =>
  integer().rule(Number.isInteger, `${name} must be an integer`).min(1, `${name} must be greater than 0`);
export const text = (length: number) => new Column<string, false>({ kind: 'text', length });
/** Text with a minimum and maximum length. */
export const boundedText = (least: number, most: number, message?: string) =>
  text(most).length(least, most, message);
export const longText = () => new Column<string, false>({ kind: 'longText' });
export const boolean = () => new Column<boolean, false>({ kind: 'boolean' });
export const date = () => new Column<string, false>({ kind: 'date' });
export const dateTime = () => new Column<string, false>({ kind: 'dateTime' });
/** Soft delete: the record stays in the table for those that refer to it with the rule `keep`. */
export const deletedAt = () => dateTime().nullable().hidden();
/** JSON that users create. Its size is limited, because a list may hold a hundred such records. */
export const json = <Value>(length = MAX_TEXT_BYTES) => new Column<Value, false>({ kind: 'json', length });
/** JSON exchanged with external services. The limit is the packet size that database servers accept. */
export const largeJson = <Value>() => json<Value>(16_000_000);

export const decimal = (precision: number, scale: number) =>
  new Column<number, false>({ kind: 'decimal', precision, scale });
export const money = () => decimal(15, 2);
/** Price or cost in the catalog. Rounded to cents, that of a gram could become 0, so further decimals are refused. */
export const unitPrice = (precision = 15) =>
  decimal(precision, 2)
    .min(0)
    // Smaller differences are floating-point errors.
    .rule(
      price => Math.abs(roundMoney(price) - price) < 1e-6,
      '{column} must have at most two decimal places',
    );
/** A stock quantity, an equivalence or a step. */
export const quantity = () => decimal(18, 6);

export const oneOf = <const Word extends string>(...words: Word[]) =>
  new Column<string, false>({ kind: 'enumeration', words }).only(...words);
