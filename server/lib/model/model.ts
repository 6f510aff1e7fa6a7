import { batchesOf } from '../../utils/batchesOf.ts';
import { readFromNearerEnd } from '../../utils/pagination.ts';
import { db } from '../database.ts';
import type { SqlValue, Statement } from '../driver.ts';
import { HttpError, UniqueViolationError } from '../errors.ts';
import { defineTable, type Table, type TableDefinition, type TimestampColumns } from '../schema/table.ts';
import type { Column } from './column.ts';
import { above, conditionOf, type Fragment } from './conditions.ts';
import { linkingColumns, loadRelated } from './include.ts';
import { ModelRecord } from './record.ts';
import { modelNamed, models, type Parents, parentsOf, type Relation, type Relations } from './relations.ts';
import { reverseOrder, trailingClauses } from './trailingClauses.ts';
import type { AnyQuery, Columns, Found, NewOf, Query, RowOf, Where } from './types.ts';
import { formatTimestamp, toStored } from './values.ts';
import { changesOf, coerceAndValidate, runBeforeSave, withDefaults } from './write.ts';

// biome-ignore lint/suspicious/noExplicitAny: any model at all, whatever its rows
export type AnyModel = Model<any, any, any>;

type Values = Record<string, unknown>;
type Reader = (value: never) => unknown;
/** Hook for rows about to be changed or deleted, or just created. Runs in the same transaction. */
type ChangeHook = (rows: Fragment) => Promise<unknown>;

/** Limit for the values of one INSERT; SQLite accepts 32,766 parameters. */
const MAX_VALUES = 30_000;

/** Defines a model: table, validation rules and relations, with the methods to query and change it. */
export function defineModel<
  const Key extends string,
  C extends Columns,
  S extends TimestampColumns = 'both',
  const Links extends Relations = Record<never, never>,
>(name: string, definition: TableDefinition<Key, C, S> & { relations?: Links; beforeChange?: ChangeHook }) {
  const { relations = {} as Links, beforeChange } = definition;
  const links = { ...parentsOf(definition.columns), ...relations };
  const table = defineTable(definition);
  return new Model<RowOf<Key, C, S>, NewOf<C, S>, Parents<C> & Links>(name, table, links, beforeChange);
}

export class Model<Row extends object, New extends object, Links extends Relations> {
  readonly name: string;
  readonly definition: Table;
  readonly relations: Links;
  /** Columns left out of the JSON form of records. */
  readonly hidden: readonly string[];
  readonly #beforeChange: ChangeHook | undefined;
  readonly #names: string[];
  readonly #selectByKeySql: string;
  readonly #readers: Map<string, Reader>;
  readonly #Record: new () => ModelRecord<New>;

  constructor(name: string, definition: Table, relations: Links, hook?: ChangeHook) {
    this.name = name;
    this.definition = definition;
    this.relations = relations;
    this.#beforeChange = hook;
    const columns = Object.entries(definition.columns);
    this.hidden = columns.filter(([, { details }]) => details.isHidden).map(([column]) => column);
    this.#names = [definition.key, ...columns.map(([column]) => column)];
    this.#selectByKeySql = `SELECT ${this.#quotedList(this.#names)} FROM ${this.table} WHERE ${this.quoted(this.key)} = ?`;
    this.#readers = new Map(columns.flatMap(([column, { reader }]) => (reader ? [[column, reader]] : [])));
    this.#Record = class extends ModelRecord<New> {};
    Object.defineProperty(this.#Record.prototype, 'model', { value: this });
    models.set(name, this);
  }

  get table() {
    return this.definition.name;
  }

  get key() {
    return this.definition.key;
  }

  /** Finds a record by its primary key. */
  async findByKey<const Q extends Query<Row, Links>>(key: unknown, query?: Q) {
    if (key === undefined || key === null) return undefined;
    if (query || typeof key !== 'number') return this.findOne({ ...query, where: { [this.key]: key } } as Q);
    const [list] = await db.selectArrays(this.#selectByKeySql, [key]);
    return list && (this.load(this.#names, list) as Found<Row, New, Links, Q>);
  }

  async findOne<const Q extends Query<Row, Links>>(query: Q) {
    const [record] = await this.findAll({ ...query, limit: 1 });
    return record;
  }

  async findAll<const Q extends Query<Row, Links>>(query?: Q): Promise<Found<Row, New, Links, Q>[]> {
    const names = this.selected(query);
    const lists = await this.#read(names, query);
    const records = lists.map(list => this.load(names, list));
    if (query?.include) await loadRelated(this, records, query.include);
    return records as Found<Row, New, Links, Q>[];
  }

  /** Finds one page of a list, and counts all rows of the list. */
  async findPage<const Q extends Query<Row, Links>>(query: Q) {
    const count = await this.count(query.where);
    const keys = await this.#keysOfPage(count, query);
    return { count, rows: await this.findByKeys(keys, query) };
  }

  /** Finds records by their primary keys, in the order of the keys. */
  async findByKeys<const Q extends Query<Row, Links>>(keys: unknown[], { columns, without, include }: Q) {
    const found = new Map(await this.findLinked(this.key, keys, { columns, without, include }));
    return keys.flatMap(key => found.get(key) ?? []) as Found<Row, New, Links, Q>[];
  }

  async count(where?: Where<Row>): Promise<number> {
    const { sql, values } = conditionOf(this, where);
    const [list] = await db.selectArrays(`SELECT COUNT(*) FROM ${this.table} WHERE ${sql}`, values);
    return Number(list?.[0]);
  }

  /** Finds records by the values of one column, as pairs of value and record. */
  async findLinked(column: string, keys: unknown[], query: AnyQuery): Promise<[unknown, Values][]> {
    const names = this.selected(query);
    const found: [unknown, Values][] = [];
    for (const some of batchesOf(keys)) {
      const lists = await this.#read([...names, column], { ...query, where: { [column]: some } });
      found.push(...lists.map((list): [unknown, Values] => [list.at(-1), this.load(names, list)]));
    }
    const records = found.map(([, record]) => record);
    if (query.include) await loadRelated(this, records, query.include);
    return found;
  }

  async create(given: New) {
    const values = await this.#newRow(given);
    const { lastID } = await this.#withHookForNew(() =>
      this.#addClashingValues(given, () => this.#insert([values])),
    );
    return this.load(this.#names, [lastID, ...values]) as Found<Row, New, Links, object>;
  }

  /** Bulk insert: stores all rows or none, in few statements. Can skip rows whose unique key exists already. */
  async createMany(given: readonly New[], { skipExisting = false } = {}): Promise<void> {
    const end = skipExisting ? db.sql.onClash([this.key], []) : '';
    const size = Math.floor(MAX_VALUES / this.#names.length);
    const store = async () => {
      // Prepares rows batch by batch, so that other requests are served in between.
      for (const some of batchesOf(given, size)) {
        await this.#insert(await Promise.all(some.map(values => this.#newRow(values))), end);
      }
    };
    await this.#withHookForNew(() => (given.length > size ? db.transaction(store) : store()));
  }

  /** Inserts a row, or updates the existing one with the same unique key. */
  async upsert(given: New): Promise<void> {
    const held = (column: string) => (given as Values)[column] !== undefined;
    const unique = this.definition.indexes.find(index => index.isUnique && index.columns.every(held));
    if (!unique) throw new TypeError(`${this.name} has no unique key among the given values`);
    const kept = (name: string) => unique.columns.includes(name) || name === 'created_at';
    const changed = this.#names.filter(name => (held(name) || name === 'updated_at') && !kept(name));
    const row = await this.#newRow(given);
    const key = unique.columns.map(column => [column, (given as Values)[column]]);
    const store = () => this.#insert([row], db.sql.onClash(unique.columns, changed));
    await this.#withHook(conditionOf(this, Object.fromEntries(key)), () => this.#withHookForNew(store));
  }

  /** Updates all rows that match the condition, without `beforeSave` hooks. Returns how many have changed. */
  async update(given: Partial<New>, where: Where<Row>): Promise<number> {
    const { changes } = await this.#updateRows(coerceAndValidate(this.definition.columns, given), where);
    return changes;
  }

  async destroy(where: Where<Row>): Promise<number> {
    const condition = conditionOf(this, requireAllValues(where));
    const sql = `DELETE FROM ${this.table} WHERE ${condition.sql}`;
    const { changes } = await this.#withHook(condition, () => db.run(sql, condition.values));
    return changes;
  }

  /** Implements `ModelRecord.save`. */
  async saveRecord(record: object, given: Partial<New>): Promise<void> {
    const { columns } = this.definition;
    const changes = changesOf(columns, record as Values, given);
    if (Object.keys(changes).length === 0) return;
    const values = await runBeforeSave(columns, coerceAndValidate(columns, changes), changes);
    const key = { [this.key]: (record as Values)[this.key] };
    const { names, stored } = await this.#updateRows(values, key);
    Object.assign(record, this.load(names, stored));
  }

  /**
   * Quotes a column name for SQL. Refuses unknown names, which may come from request input: this prevents SQL
   * injection.
   */
  quoted(column: string): string {
    if (this.#names.includes(column)) return `\`${column}\``;
    throw new HttpError(400, `${this.name} has no column "${column}"`);
  }

  /** Looks up a relation and its target model. */
  relation(alias: string) {
    if (!Object.hasOwn(this.relations, alias)) {
      throw new TypeError(`${this.name} has no relation "${alias}"`);
    }
    const relation = this.relations[alias] as Relation;
    return { relation, target: modelNamed(relation.model) };
  }

  #quotedList(names: string[]): string {
    return names.map(name => this.quoted(name)).join(', ');
  }

  /** The names of the columns that a query reads. */
  selected({ columns, without, include }: AnyQuery = {}): string[] {
    if (columns) return [...new Set([...columns, ...linkingColumns(this, include)])];
    return without ? this.#names.filter(name => !without.includes(name as never)) : this.#names;
  }

  async #read(names: string[], query: AnyQuery = {}) {
    const condition = conditionOf(this, query.where);
    const end = trailingClauses(this, query);
    const sql = `SELECT ${this.#quotedList(names)} FROM ${this.table} WHERE ${condition.sql}${end.sql}`;
    return db.selectArrays(sql, [...condition.values, ...end.values]);
  }

  /** Reads only the keys of a page, so that an index can skip the rows before it. */
  async #keysOfPage(total: number, { where, first, order, limit = total, offset = 0 }: AnyQuery) {
    const rows = await readFromNearerEnd({ limit, offset, total, canReverse: !first }, (range, isReversed) =>
      this.#read([this.key], { where, first, order: isReversed ? reverseOrder(order) : order, ...range }),
    );
    return rows.map(([key]) => key);
  }

  /** Creates a record from the stored values of a row. */
  load(names: string[], values: SqlValue[]): Values {
    const record = new this.#Record() as unknown as Values;
    for (let index = 0; index < names.length; index += 1) record[names[index] as string] = values[index];
    for (const [name, read] of this.#readers) {
      if (record[name] !== null && record[name] !== undefined) record[name] = read(record[name] as never);
    }
    return record;
  }

  /** Completes, validates and converts the values of a new row to their stored form, in the order of the columns. */
  async #newRow(given: { created_at?: unknown }): Promise<SqlValue[]> {
    const { columns, stamps } = this.definition;
    const now = formatTimestamp(db.dialect);
    const stamped = stamps.map(name => [name, (name === 'created_at' && given.created_at) || now]);
    const complete = withDefaults(columns, { ...given, ...Object.fromEntries(stamped) });
    const values = await runBeforeSave(columns, coerceAndValidate(columns, complete), complete);
    return Object.entries(columns).map(([name, column]) => toStored(column, values[name], db.dialect));
  }

  #insert(rows: SqlValue[][], end = ''): Promise<Statement> {
    const columns = this.#names.slice(1).map(name => this.quoted(name));
    const row = `(${columns.map(() => '?').join(', ')})`;
    const sql = `INSERT INTO ${this.table} (${columns.join(', ')}) VALUES ${rows.map(() => row).join(', ')} ${end}`;
    return db.run(sql, rows.flat());
  }

  /** Updates rows and returns the stored values. */
  async #updateRows(given: Values, where: object) {
    const { columns, stamps } = this.definition;
    const values: Values = stamps.includes('updated_at')
      ? { ...given, updated_at: formatTimestamp(db.dialect) }
      : given;
    const names = Object.keys(values);
    if (names.length === 0) return { names, stored: [], changes: 0 };
    const stored = names.map(name => toStored(columns[name] as Column, values[name], db.dialect));
    const condition = conditionOf(this, requireAllValues(where));
    const assignments = names.map(name => `${this.quoted(name)} = ?`).join(', ');
    const sql = `UPDATE ${this.table} SET ${assignments} WHERE ${condition.sql}`;
    const store = () => db.run(sql, [...stored, ...condition.values]);
    const { changes } = await this.#withHook(condition, () => this.#addClashingValues(given, store));
    return { names, stored, changes };
  }

  /** Runs the `beforeChange` hook and the change in one transaction. */
  #withHook<Result>(rows: Fragment, change: () => Promise<Result>): Promise<Result> {
    const hook = this.#beforeChange;
    return hook ? db.transaction(() => hook(rows).then(change)) : change();
  }

  /** Runs the hook after an insert. Bulk inserts return no keys: the new rows are those above the previous maximum. */
  async #withHookForNew<Result>(store: () => Promise<Result>): Promise<Result> {
    const hook = this.#beforeChange;
    if (!hook) return store();
    return db.transaction(async () => {
      const [newest] = await db.selectArrays(`SELECT MAX(${this.key}) FROM ${this.table}`);
      const result = await store();
      await hook(conditionOf(this, { [this.key]: above(Number(newest?.[0])) }));
      return result;
    });
  }

  /** Adds the refused values to unique violations, as the database names only the columns. Omits `company_id`. */
  async #addClashingValues<Result>(values: object, write: () => Promise<Result>): Promise<Result> {
    try {
      return await write();
    } catch (error) {
      if (!(error instanceof UniqueViolationError)) throw error;
      const chosen = error.fields.filter(({ field }) => field !== 'company_id');
      const fields = chosen.map(({ field }) => ({ field, value: (values as Values)[field] }));
      throw new UniqueViolationError(fields, error.cause);
    }
  }
}

/** Refuses undefined filter values. Queries ignore them, but an UPDATE or DELETE could then affect all rows. */
function requireAllValues(where: object): object {
  const missing = Object.entries(where).find(([, value]) => value === undefined);
  if (missing) throw new TypeError(`No value was given for "${missing[0]}"`);
  return where;
}
