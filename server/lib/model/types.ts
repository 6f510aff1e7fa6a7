import type { Column } from './column.ts';
import type { Comparison } from './conditions.ts';
import type { AnyModel, Model } from './model.ts';
import type { ModelRecord } from './record.ts';
import type { Relation, Relations } from './relations.ts';

export type Columns = Record<string, Column>;

type Stamps = { created_at: string; updated_at: string };
type StampsOf<Kind> = Kind extends 'none'
  ? unknown
  : Kind extends 'created'
    ? Pick<Stamps, 'created_at'>
    : Stamps;

/** The columns and values of a stored row. */
export type RowOf<Key extends string, C extends Columns, Stamped> = { [K in Key]: number } & {
  [K in keyof C]: C[K]['value'];
} & StampsOf<Stamped>;

type OptionalColumns<C extends Columns> = {
  [K in keyof C]: C[K]['isOptional'] extends true ? K : never;
}[keyof C];

/** A value for a column, which its `beforeSave` hook may already have changed. */
type Given<Value> = Value | PreparedValue<Value>;

/** The values for a new row. Nullable columns and those with a default are optional. */
export type NewOf<C extends Columns, Stamped> = {
  [K in Exclude<keyof C, OptionalColumns<C>>]: Given<C[K]['value']>;
} & { [K in OptionalColumns<C>]?: Given<C[K]['value']> | undefined } & Partial<StampsOf<Stamped>>;

/** Wraps a value whose `beforeSave` hook has already run, such as a hashed password, so that it does not run again. */
export class PreparedValue<Value> {
  readonly value: Value;

  constructor(value: Value) {
    this.value = value;
  }
}

type Condition<Value> = Value | readonly Value[] | Comparison | undefined;

/**
 * Conditions joined by AND. A list means IN, null means IS NULL. The path of a related record's column begins with the
 * relation: "location.company_id".
 */
export type Where<Row> = { [K in keyof Row]?: Condition<Row[K]> } & {
  [path: `${string}.${string}`]: unknown;
} & { or?: readonly Where<Row>[]; and?: readonly Where<Row>[] };

/** Query without the types of a specific model, for use inside the model layer. */
export interface AnyQuery {
  where?: object | undefined;
  columns?: readonly string[];
  without?: readonly string[];
  include?: object | undefined;
  /** Condition for rows that come before all others. */
  first?: object | undefined;
  order?: { readonly [column: string]: 'asc' | 'desc' };
  limit?: number | undefined;
  offset?: number;
  /** Locks the rows until the transaction ends. Several transactions can hold a shared lock at the same time. */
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

/** All models by name. Relations refer to models by name, so that two tables can refer to each other. */
type Models = typeof import('../../model/index.ts');

type TargetOf<R extends Relation> = R['model'] extends keyof Models ? Models[R['model']] : never;

/** Query options for included records. Many-to-many records always have the order of the link table. */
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

/** Result type of a query: the selected columns, the included relations and the record methods. */
export type Found<Row, New, Links extends Relations, Q> = Selected<Row, Q> &
  IncludedBy<Links, Q> &
  ModelRecord<New>;

/** A model's record with all columns and no relations. */
export type RecordOf<M> =
  M extends Model<infer Row, infer New, infer _Links> ? Row & ModelRecord<New> : never;

/** Columns that no form contains. */
type SystemColumn = 'company_id' | 'deleted_at' | 'created_at' | 'updated_at';

/** Columns that can have a value in a new row. */
type WritableColumn<M extends AnyModel> = keyof Parameters<M['create']>[0];

/**
 * The columns that a form sets: all but those in `Others`. With `satisfies`, the compiler reports a new column that is
 * missing where a form is read.
 */
export type FormColumns<M extends AnyModel, Others extends WritableColumn<M> = never> = Record<
  Exclude<WritableColumn<M>, SystemColumn | Others>,
  unknown
> & { [other: string]: unknown };
