import { LinkSet } from './linkSet.ts';
import type { AnyModel } from './model.ts';
import type { Relations } from './relations.ts';

/** A stored row, under the names of its columns, with what can be done to it. */
export class ModelRecord<New = object, Links extends Relations = Relations> {
  /** The record's own model. It stands on the prototype that all records of the model share. */
  declare protected readonly model: AnyModel;

  /** Stores the given changes. Values that the row already has are no change; without one nothing is written. */
  async save(changes: Partial<New>): Promise<void> {
    await this.model.saveRecord(this, changes);
  }

  async destroy(): Promise<void> {
    await this.model.destroy({ [this.model.key]: this.#key });
  }

  /** Reads the row again. Included records stay as they are. */
  async reload(): Promise<void> {
    Object.assign(this, await this.model.findByKey(this.#key));
  }

  /** The links of this record through a many-to-many relation. */
  links(alias: keyof Links & string): LinkSet {
    return new LinkSet(this.model, alias, this.#key);
  }

  toJSON(): Record<string, unknown> {
    const fields = { ...this } as Record<string, unknown>;
    for (const name of this.model.hidden) delete fields[name];
    return fields;
  }

  get #key(): number {
    return (this as unknown as Record<string, number>)[this.model.key] as number;
  }
}
