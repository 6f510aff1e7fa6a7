import type { AnyModel } from './model.ts';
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
  if (relation.kind === 'manyToMany') return loadLinked(model, records, alias, query);
  if (relation.kind === 'belongsTo') {
    const found = new Map(await target.findLinked(target.key, valuesOf(records, relation.column), query));
    for (const record of records) record[alias] = found.get(record[relation.column]) ?? null;
    return;
  }
  const lists = emptyLists(model, records, alias);
  const found = await target.findLinked(relation.column, [...lists.keys()], query);
  for (const [parent, child] of found) lists.get(parent)?.push(child);
}

async function loadLinked(model: AnyModel, records: AnyRecord[], alias: string, query: AnyQuery) {
  const { relation, target, through } = model.relation(alias);
  if (relation.kind !== 'manyToMany' || !through) return;
  const { column, otherColumn } = relation;
  const lists = emptyLists(model, records, alias);
  const links: AnyRecord[] = await through.findAll({
    where: { [column]: [...lists.keys()] },
    order: { [through.key]: 'asc' },
  });
  const found = new Map(await target.findLinked(target.key, valuesOf(links, otherColumn), query));
  for (const link of links) {
    const list = lists.get(link[column]);
    const other = found.get(link[otherColumn]);
    if (other && !list?.includes(other)) list?.push(other);
  }
}

/** Gives each record an empty list under the alias, and finds the list by the record's key. */
function emptyLists(model: AnyModel, records: AnyRecord[], alias: string) {
  return new Map(
    records.map(record => {
      const list: unknown[] = [];
      record[alias] = list;
      return [record[model.key], list];
    }),
  );
}

function valuesOf(records: AnyRecord[], column: string): unknown[] {
  return [...new Set(records.map(record => record[column]))].filter(value => value !== null);
}
