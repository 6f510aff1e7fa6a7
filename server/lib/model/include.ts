/*
 * Adds the relations requested in `include` to records that are already loaded, changing those
 * records in place. linkingColumns names the key columns that the records must contain, because
 * loadRelated matches related rows by them. A single record with several plain parents gets them
 * through one join. Other relations are loaded one after another: the keys of all records are
 * collected, queried together, and the results are handed out by key.
 */
import { db } from '../database.ts';
import type { AnyModel } from './model.ts';
import { type ManyToMany, modelNamed } from './relations.ts';
import type { AnyQuery } from './types.ts';

type AnyRecord = Record<string, unknown>;

/** The model's own columns that are needed to load the included relations. */
export function linkingColumns(model: AnyModel, includes: object = {}): string[] {
  // A `belongsTo` record holds its parent's key itself; for the other kinds, related or link rows
  // point back to this model's key.
  return Object.keys(includes).map(alias => {
    const { relation } = model.relation(alias);
    return relation.kind === 'belongsTo' ? relation.column : model.key;
  });
}

/** Eager loading: adds the included relations to all records, with one or two statements for each relation. */
export async function loadRelated(model: AnyModel, records: AnyRecord[], includes: object) {
  const [record, ...others] = records;
  if (!record) return;
  const wanted = Object.entries(includes as Record<string, true | AnyQuery>);
  const relations = wanted.map(([alias, query]): Inclusion => [alias, query === true ? {} : query]);
  // The join loads neither nested relations nor locks, so such queries go through findLinked.
  const isParent = ([alias, { include, lock }]: Inclusion) =>
    model.relation(alias).relation.kind === 'belongsTo' && !include && !lock;
  const parents = others.length > 0 ? [] : relations.filter(isParent);
  const together = parents.length > 1 ? parents : [];
  if (together.length > 0) await loadParents(model, record, together);
  for (const relation of relations) {
    if (!together.includes(relation)) await loadRelation(model, records, ...relation);
  }
}

type Inclusion = [alias: string, query: AnyQuery];

/** Loads all `belongsTo` relations of a single record with one statement. */
async function loadParents(model: AnyModel, record: AnyRecord, parents: readonly Inclusion[]) {
  const joined = parents.map(([alias, query]) => {
    const { relation, target } = model.relation(alias);
    // The key comes first to show whether the parent exists; it is cut off again before `load`.
    const names = [target.key, ...target.selected(query)];
    const columns = names.map(name => `\`${alias}\`.${target.quoted(name)}`);
    const table = `LEFT JOIN ${target.table} AS \`${alias}\` ON \`${alias}\`.${target.key} = ?`;
    return { alias, target, names, columns, table, key: record[(relation as { column: string }).column] };
  });
  const columns = joined.flatMap(each => each.columns).join(', ');
  const tables = joined.map(({ table }) => table).join(' ');
  const keys = joined.map(({ key }) => key);
  // `(SELECT 1)` yields one row even if no parent matches. Values are read by position, since
  // parents may have columns of the same name.
  const [values = []] = await db.selectArrays(`SELECT ${columns} FROM (SELECT 1) AS record ${tables}`, keys);
  for (const { alias, target, names } of joined) {
    // Takes this parent's values off the front, so the order must match `columns`: with 2 and 3
    // selected columns, the row has 7 values, split into 3 and 4.
    const own = values.splice(0, names.length);
    record[alias] = own[0] === null ? null : target.load(names.slice(1), own.slice(1));
  }
}

async function loadRelation(model: AnyModel, records: AnyRecord[], alias: string, query: AnyQuery) {
  const { relation, target } = model.relation(alias);
  if (relation.kind === 'belongsTo') {
    const found = new Map(await target.findLinked(target.key, valuesOf(records, relation.column), query));
    // Records with the same foreign key share one parent object.
    for (const record of records) record[alias] = found.get(record[relation.column]) ?? null;
    return;
  }
  // A set, because two links may lead to the same record.
  const children = new Map(records.map(record => [record[model.key], new Set<AnyRecord>()]));
  const parents = [...children.keys()];
  const found =
    relation.kind === 'hasMany'
      ? await target.findLinked(relation.column, parents, query)
      : await findThroughLinks(relation, model.key, parents, query);
  // A link has no child if the query did not return its target.
  for (const [parent, child] of found) if (child) children.get(parent)?.add(child);
  for (const record of records) record[alias] = [...(children.get(record[model.key]) ?? [])];
}

/** Loads many-to-many records through the link table, as pairs of parent key and record, in the order of the links. */
async function findThroughLinks(relation: ManyToMany, column: string, keys: unknown[], query: AnyQuery) {
  const [links, target] = [modelNamed(relation.through), modelNamed(relation.model)];
  const linked = await links.findLinked(column, keys, { order: { [links.key]: 'asc' } });
  const others = valuesOf(
    linked.map(([, link]) => link),
    target.key,
  );
  const found = new Map(await target.findLinked(target.key, others, query));
  // Links 1→7, 1→9 and 2→7 query the keys 7 and 9 once, but give three pairs. Their order follows
  // the links, not the order in `query`.
  return linked.map(([key, link]) => [key, found.get(link[target.key])] as const);
}

function valuesOf(records: AnyRecord[], column: string): unknown[] {
  return [...new Set(records.map(record => record[column]))].filter(value => value !== null);
}
