import { db } from '../lib/database.ts';
import { Inventory } from '../model/catalog/inventory.ts';
import { Product } from '../model/catalog/product.ts';
import { PRODUCT_INDEX } from '../model/catalog/stockMovement.ts';
import { rebuildLots } from '../services/catalog/stockLots.ts';
import type { StockPlace } from '../services/catalog/stockService.ts';
import { type KeyRange, migrateInBatches } from './migrateInBatches.ts';

/** Works out what is left of the deliveries with an expiry date that earlier versions have recorded. */
export const migrateLots = () =>
  migrateInBatches({ name: 'lots in stock', model: Product, size: 100, migrate: rebuildLotsOfProducts });

async function rebuildLotsOfProducts(products: KeyRange) {
  const places = await db.select<StockPlace>(
    `SELECT DISTINCT product_id, location_id FROM stock_movements ${db.sql.byIndex(PRODUCT_INDEX)}
     WHERE product_id > :from AND product_id <= :to AND movement_type = 'IN' AND expiration_date IS NOT NULL
     ORDER BY product_id, location_id`,
    products,
  );
  for (const place of places) {
    // The lock keeps another server from moving these goods meanwhile.
    const stock = await Inventory.findOne({ where: { ...place }, columns: ['quantity'], lock: true });
    if (stock?.quantity) await rebuildLots(place);
  }
}
