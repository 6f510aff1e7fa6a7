/** How a model reaches another one: by a column of its own, by one of the other's, or through a link table. */
export type Relation =
  | { kind: 'belongsTo'; model: string; column: string }
  | { kind: 'hasMany'; model: string; column: string }
  | { kind: 'manyToMany'; model: string; through: string; column: string; otherColumn: string };

export type Relations = Record<string, Relation>;

export const belongsTo = <const Name extends string>(model: Name, column: string) =>
  ({ kind: 'belongsTo', model, column }) as const;

export const hasMany = <const Name extends string>(model: Name, column: string) =>
  ({ kind: 'hasMany', model, column }) as const;

/** In the link table, `column` points at this side and `otherColumn` at the other one. */
export const manyToMany = <const Name extends string>(
  model: Name,
  link: { through: string; column: string; otherColumn: string },
) => ({ kind: 'manyToMany', model, ...link }) as const;
