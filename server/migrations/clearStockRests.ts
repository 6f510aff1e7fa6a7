import { MIN_STOCK } from '../../shared/packages.ts';
import { db } from '../lib/database.ts';
import { Upgrade } from '../model/upgrade.ts';

const name = 'rounding errors in stock';

/**
 * Clears the rounding errors that earlier versions left in sold-out stock, because such a product could not be deleted.
 * Runs once.
 */
export async function clearStockRests(): Promise<void> {
  if (await Upgrade.findOne({ where: { name } })) return;
  await Upgrade.createMany([{ name, last_open: 0 }], { skipExisting: true });
  await db.run('UPDATE inventory SET quantity = 0 WHERE quantity > 0 AND quantity < ?', [MIN_STOCK]);
}
