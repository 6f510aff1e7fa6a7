import type { ModelRecord } from '../../../server/lib/model/record.ts';
import type { RecordOf } from '../../../server/lib/model/types.ts';

/** What arrives of a value that the server sends as JSON: records lose what they can do. */
export type Served<Value> = Value extends readonly (infer Item)[]
  ? Served<Item>[]
  : Value extends object
    ? { [Name in keyof Value as Exclude<Name, keyof ModelRecord>]: Served<Value[Name]> }
    : Value;

/** A row as its model defines it. */
export type Row<Model> = Served<RecordOf<Model>>;

/** What a service of the server gives back. */
export type Answer<Service extends (...given: never[]) => unknown> = Served<
  NonNullable<Awaited<ReturnType<Service>>>
>;
