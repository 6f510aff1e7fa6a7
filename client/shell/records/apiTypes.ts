import type { ModelRecord } from '../../../server/lib/model/record.ts';
import type { RecordOf } from '../../../server/lib/model/types.ts';

/** Type of a value after it was sent as JSON: records lose their methods. */
export type Serialized<Value> = Value extends readonly (infer Item)[]
  ? Serialized<Item>[]
  : Value extends object
    ? { [Name in keyof Value as Exclude<Name, keyof ModelRecord>]: Serialized<Value[Name]> }
    : Value;

/** A row, as its model defines it. */
export type Row<Model> = Serialized<RecordOf<Model>>;

/** Response with the result of a function of the server. */
export type ResponseData<Service extends (...given: never[]) => unknown> = Serialized<
  NonNullable<Awaited<ReturnType<Service>>>
>;
