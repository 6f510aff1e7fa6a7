import type { AnyModel } from './model.ts';

/** Active record: a stored row with one property for each column, and methods to save and delete it. */
export class ModelRecord<New = object> {
  /** Defined on the prototype that all records of the model share, so that it is no column. */
  declare protected readonly model: AnyModel;

  /** Stores the values that differ from the current ones. Writes nothing if none does. */
  async save(changes: Partial<New>): Promise<void> {
    await this.model.saveRecord(this, changes);
  }

  async destroy(): Promise<void> {
    const { key } = this.model;
    await this.model.destroy({ [key]: this[key as keyof this] });
  }

  toJSON(): Record<string, unknown> {
    const fields = { ...this } as Record<string, unknown>;
    for (const name of this.model.hidden) delete fields[name];
    return fields;
  }
}
