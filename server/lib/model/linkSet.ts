/*
 * Reads and changes the links of one record in a many-to-many relation. The constructor resolves
 * the relation and keeps the record's side of the link as `#start`; `#to` adds the other side, so
 * that each method addresses either all links of the record or a single one.
 */
import { db } from '../database.ts';
import type { AnyModel } from './model.ts';
import type { ModelRecord } from './record.ts';

/** The rows of a link table that start at one record. */
export class LinkSet {
  readonly #other: AnyModel;
  readonly #through: AnyModel;
  readonly #otherColumn: string;
  readonly #start: Record<string, number>;

  constructor(model: AnyModel, alias: string, key: number) {
    const { relation, target, through } = model.relation(alias);
    if (relation.kind !== 'manyToMany' || !through)
      throw new TypeError(`"${alias}" is no many-to-many relation`);
    this.#other = target;
    this.#through = through;
    this.#otherColumn = relation.otherColumn;
    this.#start = { [relation.column]: key };
  }

  async list(): Promise<ModelRecord[]> {
    const links = await this.#through.findAll({ where: this.#start });
    // A record that is linked twice is listed once, and the order is not that of the links.
    return this.#other.findAll({ where: { [this.#other.key]: links.map(link => link[this.#otherColumn]) } });
  }

  async has(other: number): Promise<boolean> {
    return (await this.#through.count(this.#to(other))) > 0;
  }

  /** Adds one link, with values for its own columns. */
  async add(other: number, values: object = {}): Promise<void> {
    // The keys come last, so `values` cannot redirect the link to other records.
    await this.#through.create({ ...values, ...this.#to(other) });
  }

  async remove(other: number): Promise<void> {
    await this.#through.destroy(this.#to(other));
  }

  /** Makes these the only links. */
  async replace(others: readonly number[]): Promise<void> {
    // One transaction, so that a failed insert does not lose the old links. Values in their own
    // columns are not carried over.
    await db.transaction(async () => {
      await this.#through.destroy(this.#start);
      if (others.length > 0) await this.#through.createMany(others.map(other => this.#to(other)));
    });
  }

  #to(other: number) {
    return { ...this.#start, [this.#otherColumn]: other };
  }
}
