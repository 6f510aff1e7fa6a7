// Must be the first import: the modules below open the database when they are loaded.
import './support/newDatabase.ts';
import { DatabaseSync, type StatementSync } from 'node:sqlite';
import { db } from '../server/lib/database.ts';
import { Company } from '../server/model/access/company.ts';
import { Category } from '../server/model/catalog/category.ts';
import { Product } from '../server/model/catalog/product.ts';
import { ProductPresentation } from '../server/model/catalog/productPresentation.ts';
import { bootstrapDatabase } from '../server/services/databaseBootstrap.ts';
import { compareWithBaseline } from './support/measure.ts';
import { databaseFile } from './support/newDatabase.ts';

// Overhead of the model layer, compared with the same prepared statements on the database driver.

const PRODUCTS = 5000;

// The tables have to exist before the first model writes. The rows then follow in the order in
// which they refer to each other: company, category, products, presentations.
await db.start(bootstrapDatabase);
const { company_id } = await Company.create({ name: 'Shop' });
const { category_id } = await Category.create({ company_id, name: 'Groceries' });
const numbers = Array.from({ length: PRODUCTS }, (_, index) => index + 1);
for (let from = 0; from < PRODUCTS; from += 1000) {
  const some = numbers.slice(from, from + 1000);
  await Product.createMany(
    some.map(number => ({ company_id, category_id, name: `Product ${number}`, selling_price: number })),
  );
  // Uses the running numbers as product keys. That holds because the database is new and counts
  // its keys from 1.
  await ProductPresentation.createMany(some.map(product_id => ({ company_id, product_id, name: 'Piece' })));
}

const driver = new DatabaseSync(databaseFile, { readOnly: true });
/**
 * Both sides must read the same columns, so the statements take theirs from the definition of the
 * model and follow it when a column is added.
 */
const columnsOf = ({ key, definition }: typeof Product | typeof Category | typeof ProductPresentation) =>
  [key, ...Object.keys(definition.columns)].join(', ');

const byKey = driver.prepare(`SELECT ${columnsOf(Product)} FROM products WHERE product_id = ?`);
await compareWithBaseline({
  name: 'Reading a row by its key through a model',
  calls: 5000,
  maxRatio: 3,
  // Goes round the keys 1 to 5000: call 0 reads key 1, call 4999 reads key 5000.
  floor: call => byKey.get((call % PRODUCTS) + 1),
  work: call => Product.findByKey((call % PRODUCTS) + 1),
});

const page = driver.prepare(
  `SELECT ${columnsOf(Product)} FROM products WHERE company_id = ? ORDER BY product_id DESC LIMIT 100 OFFSET ?`,
);
const categories = driver.prepare(`SELECT ${columnsOf(Category)} FROM categories WHERE category_id IN (?)`);
/**
 * One placeholder for each row of a page, so pages have to be full. The largest offset is 39 × 100
 * = 3900, and 5000 products reach beyond that.
 */
const presentations: StatementSync = driver.prepare(
  `SELECT ${columnsOf(ProductPresentation)} FROM product_presentations
   WHERE product_id IN (${Array(100).fill('?').join(', ')})`,
);
await compareWithBaseline({
  name: 'Reading a page of 100 rows with two relations',
  calls: 200,
  maxRatio: 2,
  // The same work by hand: the page, then its one category, shared by all products, then the
  // presentations of its 100 rows.
  floor: call => {
    const rows = page.all(company_id, (call % 40) * 100);
    categories.all(category_id);
    presentations.all(...rows.map(row => row.product_id as number));
  },
  work: call =>
    Product.findAll({
      where: { company_id },
      include: { category: true, presentations: true },
      order: { product_id: 'desc' },
      limit: 100,
      offset: (call % 40) * 100,
    }),
});
