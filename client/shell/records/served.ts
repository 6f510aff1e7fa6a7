import type { ModelRecord } from '../../../server/lib/model/record.ts';
import type { RecordOf } from '../../../server/lib/model/types.ts';

/** Type of a value after it was sent as JSON: records lose their methods. */
export type Served<Value> = Value extends readonly (infer Item)[]
  ? Served<Item>[]
  : Value extends object
    ? { [Name in keyof Value as Exclude<Name, keyof ModelRecord>]: Served<Value[Name]> }
    : Value;

/** A row, as its model defines it. */
export type Row<Model> = Served<RecordOf<Model>>;

/** Response with the result of a function of the server. */
export type Answer<Service extends (...given: never[]) => unknown> = Served<
  NonNullable<Awaited<ReturnType<Service>>>
>;
