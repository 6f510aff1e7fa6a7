import type { Column, ForeignKey } from './column.ts';
import type { AnyModel } from './model.ts';

/** Registry of models by name. Relations look them up when they are used, because models refer to each other. */
export const models = new Map<string, AnyModel>();

export const modelNamed = (name: string) => models.get(name) as AnyModel;

/** Relation by a foreign key of the model itself, by a foreign key of the other model, or through a link table. */
export type Relation =
  | { kind: 'belongsTo'; model: string; column: string }
  | { kind: 'hasMany'; model: string; column: string }
  | ManyToMany;

export interface ManyToMany {
  kind: 'manyToMany';
  model: string;
  through: string;
}

export type Relations = Record<string, Relation>;

/** Name of the relation: "payment_method_id" becomes "paymentMethod". */
type AliasOf<Name> = Name extends `${infer Start}_id`
  ? AliasOf<Start>
  : Name extends `${infer First}_${infer Rest}`
    ? `${First}${Capitalize<AliasOf<Rest>>}`
    : Name;

/** The `belongsTo` relations that follow from the foreign keys. */
export type Parents<C> = {
  [Name in keyof C & string as C[Name] extends ForeignKey<string, infer Alias>
    ? Alias extends string
      ? Alias
      : AliasOf<Name>
    : never]: C[Name] extends ForeignKey<infer Model extends string, unknown>
    ? { kind: 'belongsTo'; model: Model; column: Name }
    : never;
};

export function parentsOf<C extends Record<string, Column>>(columns: C): Parents<C> {
  const relations = Object.entries(columns).flatMap(([column, { details }]) => {
    const { reference, alias = aliasOf(column) } = details;
    return reference ? [[alias, { kind: 'belongsTo', model: reference.model, column }]] : [];
  });
  return Object.fromEntries(relations);
}

const aliasOf = (column: string) =>
  column.replace(/_id$/, '').replace(/_(.)/g, (_, letter: string) => letter.toUpperCase());

export const hasMany = <const Name extends string>(model: Name, column: string) =>
  ({ kind: 'hasMany', model, column }) as const;

/** Many-to-many relation. `through` is the model of the link table, which holds the keys of both sides. */
export const manyToMany = <const Name extends string>(model: Name, through: string) =>
  ({ kind: 'manyToMany', model, through }) as const;
