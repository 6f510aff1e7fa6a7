import type { Column } from './column.ts';
import type { Comparison } from './conditions.ts';
import type { Model } from './model.ts';
import type { ModelRecord } from './record.ts';
import type { Relation, Relations } from './relations.ts';

export type Columns = Record<string, Column>;

type Stamps = { created_at: string; updated_at: string };
type StampsOf<Kind> = Kind extends 'none'
  ? unknown
  : Kind extends 'created'
    ? Pick<Stamps, 'created_at'>
    : Stamps;

/** What a stored row holds. */
export type RowOf<Key extends string, C extends Columns, Stamped> = { [K in Key]: number } & {
  [K in keyof C]: C[K]['value'];
} & StampsOf<Stamped>;

type OptionalColumns<C extends Columns> = {
  [K in keyof C]: C[K]['isOptional'] extends true ? K : never;
}[keyof C];

/** A value for a column, or one that its before-save rule has already treated. */
type Given<Value> = Value | Prepared<Value>;

/** What a new row needs: everything that may not be missing and has no default. */
export type NewOf<C extends Columns, Stamped> = {
  [K in Exclude<keyof C, OptionalColumns<C>>]: Given<C[K]['value']>;
} & { [K in OptionalColumns<C>]?: Given<C[K]['value']> | undefined } & Partial<StampsOf<Stamped>>;

/** A value that is stored as it is: the rule that would change it before a save has run already. */
export class Prepared<Value> {
  readonly value: Value;

  constructor(value: Value) {
    this.value = value;
  }
}

type Condition<Value> = Value | readonly Value[] | Comparison | undefined;

/**
 * Conditions that must all hold. A list means one of its values, null means that there is none. A column of a
 * related record is named after its relation: "location.company_id".
 */
export type Where<Row> = { [K in keyof Row]?: Condition<Row[K]> } & {
  [path: `${string}.${string}`]: unknown;
} & { or?: readonly Where<Row>[]; and?: readonly Where<Row>[] };

/** Any query, as the model layer itself handles it. */
export interface AnyQuery {
  where?: object | undefined;
  columns?: readonly string[];
  without?: readonly string[];
  include?: object | undefined;
  order?: { readonly [column: string]: 'asc' | 'desc' };
  limit?: number | undefined;
  offset?: number;
  /** Whether others may change the rows only after the transaction. Any number of them can share a lock. */
  lock?: boolean | 'shared';
}

export interface Query<Row = object, Links extends Relations = Relations> extends AnyQuery {
  where?: Where<Row> | undefined;
  columns?: readonly (keyof Row & string)[];
  without?: readonly (keyof Row & string)[];
  /** Related records to load with each row. */
  include?: Includes<Links> | undefined;
}

export type Includes<Links extends Relations> = {
  [Alias in keyof Links]?: true | Include<Links[Alias]>;
};

/** Relations name each other's models, so that two tables can point at each other. */
type Models = typeof import('../../model/index.ts');

type TargetOf<R extends Relation> = R['model'] extends keyof Models ? Models[R['model']] : never;

/** What to load of a related record. Those behind a link table come in the order of their links. */
type Include<R extends Relation> =
  TargetOf<R> extends Model<infer Row, infer _New, infer Links>
    ? Pick<
        Query<Row, Links>,
        'columns' | 'without' | 'include' | 'lock' | (R['kind'] extends 'manyToMany' ? never : 'order')
      >
    : never;

type Selected<Row, Q> = Q extends { columns: readonly (infer Name)[] }
  ? Pick<Row, Name & keyof Row>
  : Q extends { without: readonly (infer Name)[] }
    ? Omit<Row, Name & string>
    : Row;

type IncludedBy<Links extends Relations, Q> = Q extends { include: infer I }
  ? { [Alias in keyof I & keyof Links]: Related<Links[Alias], I[Alias]> }
  : unknown;

type Related<R extends Relation, Q> =
  TargetOf<R> extends Model<infer Row, infer New, infer Links>
    ? R['kind'] extends 'belongsTo'
      ? Found<Row, New, Links, Q> | null
      : Found<Row, New, Links, Q>[]
    : never;

/** A record as a query finds it: the chosen columns, the included relations, and what a record can do. */
export type Found<Row, New, Links extends Relations, Q> = Selected<Row, Q> &
  IncludedBy<Links, Q> &
  ModelRecord<New>;

/** The record that a model's queries find when they choose nothing. */
export type RecordOf<M> =
  M extends Model<infer Row, infer New, infer _Links> ? Row & ModelRecord<New> : never;
