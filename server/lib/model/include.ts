import type { AnyModel } from './model.ts';
import { type ManyToMany, modelNamed } from './relations.ts';
import type { AnyQuery } from './types.ts';

type AnyRecord = Record<string, unknown>;

/** The columns of the model itself without which its relations cannot be found. */
export function linkingColumns(model: AnyModel, includes: object = {}): string[] {
  return Object.keys(includes).map(alias => {
    const { relation } = model.relation(alias);
    return relation.kind === 'belongsTo' ? relation.column : model.key;
  });
}

/** Loads the included relations of all records, with one or two statements for each relation. */
export async function loadRelated(model: AnyModel, records: AnyRecord[], includes: object) {
  if (records.length === 0) return;
  for (const [alias, include] of Object.entries(includes as Record<string, true | AnyQuery>)) {
    await loadRelation(model, records, alias, include === true ? {} : include);
  }
}

async function loadRelation(model: AnyModel, records: AnyRecord[], alias: string, query: AnyQuery) {
  const { relation, target } = model.relation(alias);
  if (relation.kind === 'belongsTo') {
    const found = new Map(await target.findLinked(target.key, valuesOf(records, relation.column), query));
    for (const record of records) record[alias] = found.get(record[relation.column]) ?? null;
    return;
  }
  // Two links may lead to the same record.
  const children = new Map(records.map(record => [record[model.key], new Set<AnyRecord>()]));
  const parents = [...children.keys()];
  const found =
    relation.kind === 'hasMany'
      ? await target.findLinked(relation.column, parents, query)
      : await findBehind(relation, model.key, parents, query);
  for (const [parent, child] of found) if (child) children.get(parent)?.add(child);
  for (const record of records) record[alias] = [...(children.get(record[model.key]) ?? [])];
}

/** The records behind the links of some keys, each with its key, in the order of the links. */
async function findBehind(relation: ManyToMany, column: string, keys: unknown[], query: AnyQuery) {
  const [links, target] = [modelNamed(relation.through), modelNamed(relation.model)];
  const linked = await links.findLinked(column, keys, { order: { [links.key]: 'asc' } });
  const others = valuesOf(
    linked.map(([, link]) => link),
    target.key,
  );
  const found = new Map(await target.findLinked(target.key, others, query));
  return linked.map(([key, link]) => [key, found.get(link[target.key])] as const);
}

function valuesOf(records: AnyRecord[], column: string): unknown[] {
  return [...new Set(records.map(record => record[column]))].filter(value => value !== null);
}
