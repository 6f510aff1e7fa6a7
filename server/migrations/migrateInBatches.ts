import { db } from '../lib/database.ts';
import { atLeast } from '../lib/model/conditions.ts';
import type { AnyModel } from '../lib/model/model.ts';
import { Upgrade } from '../model/upgrade.ts';

/** Range of keys, after `from` and up to `to`. */
export interface KeyRange extends Record<string, number> {
  from: number;
  to: number;
}

interface BatchMigration {
  name: string;
  /** Model whose rows are migrated, beginning with the newest. */
  model: AnyModel;
  /** Number of keys per transaction. Another server that starts at the same time waits for one transaction at most. */
  size: number;
  migrate: (range: KeyRange) => Promise<void>;
}

/** Runs a long migration once, in batches. After an interruption, it continues at the next start. */
export async function migrateInBatches({ name, model, size, migrate }: BatchMigration): Promise<void> {
  if (!(await Upgrade.findOne({ where: { name } }))) {
    const [[newest] = []] = await db.selectArrays(`SELECT MAX(${model.key}) FROM ${model.table}`);
    await Upgrade.createMany([{ name, last_open: Number(newest) }], { skipExisting: true });
  }
  /** Returns false if nothing was left. */
  const migrateBatch = () =>
    db.transaction(async () => {
      // If two servers start at once, the lock makes one wait and then continue after the batch of the other.
      const upgrade = await Upgrade.findOne({ where: { name }, lock: true });
      if (!upgrade?.last_open) return false;
      const range = { from: Math.max(upgrade.last_open - size, 0), to: upgrade.last_open };
      await migrate(range);
      await upgrade.save({ last_open: range.from });
      return true;
    });
  while (await migrateBatch());
}

/** True if an earlier start was interrupted during such a migration. */
export const hasUnfinishedMigration = async () =>
  Boolean(await Upgrade.findOne({ where: { last_open: atLeast(1) } }));
