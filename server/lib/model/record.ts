import type { AnyModel } from './model.ts';

/** A stored row, under the names of its columns, with what can be done to it. */
export class ModelRecord<New = object> {
  /** The record's own model. It stands on the prototype that all records of the model share. */
  declare protected readonly model: AnyModel;

  /** Stores the given changes. Values that the row already has are no change; without one nothing is written. */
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
