/*
 * Reads three independent lists for one company: its latest stock movements, its products by
 * category and its paid sales by supplier. The last two add up their totals from the rows they
 * have read and use `percentOf` for the shares, so the shares refer to the listed rows and not to
 * the whole company.
 */
import { roundMoney, sum } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { StockMovement } from '../../model/catalog/stockMovement.ts';
import { businessInstant } from '../../utils/businessTime.ts';

const DEFAULT_LIMIT = 10;
const MAX_MOVEMENTS = 50;

/** The latest stock movements. */
export async function getRecentStockMovements(company_id: number, limit?: number) {
  // Product and location must both belong to the company. The key settles the order of movements
  // made at the same time. A limit of 0 or none gives 10, -5 gives 1 and 200 gives 50.
  const movements = await StockMovement.findAll({
    where: { 'product.company_id': company_id, 'location.company_id': company_id },
    include: {
      product: { columns: ['name', 'sku'] },
      creator: { columns: ['full_name', 'username'] },
    },
    order: { created_at: 'desc', movement_id: 'desc' },
    limit: Math.min(Math.max(limit || DEFAULT_LIMIT, 1), MAX_MOVEMENTS),
  });
  return {
    recentStockMovements: movements.map(({ product, creator, ...movement }) => ({
      id: movement.movement_id,
      movementType: movement.movement_type,
      quantity: movement.quantity,
      product: product?.name,
      sku: product?.sku || 'N/A',
      createdBy: creator?.full_name || creator?.username || 'Unknown',
      createdAt: businessInstant(movement.created_at),
      type: 'stock_movement',
    })),
  };
}

/** Number and share of products in each category, the largest first. */
export async function getCategoryDistribution(companyId: number) {
  // Empty categories stay in the list with 0, because COUNT of a column skips the nulls of the
  // LEFT JOIN. The check for deleted products belongs in ON: in WHERE it would remove categories
  // whose products are all deleted.
  const rows = await db.select<{ categoryId: number; categoryName: string; productCount: number }>(
    `SELECT categories.category_id AS categoryId, categories.name AS categoryName,
       COUNT(products.product_id) AS productCount
     FROM categories LEFT JOIN products
       ON products.category_id = categories.category_id AND products.deleted_at IS NULL
     WHERE categories.company_id = :companyId
     GROUP BY categories.category_id, categories.name ORDER BY productCount DESC, categories.category_id`,
    { companyId },
  );
  // Products without a category are not included, as the query starts from the categories.
  const totalProducts = sum(rows.map(row => row.productCount));
  const distribution = rows.map(row => ({ ...row, percentage: percentOf(row.productCount, totalProducts) }));
  return { distribution, totalProducts };
}

/** Revenue and orders by supplier. A product with two suppliers counts for both. */
export async function getSupplierContribution(companyId: number) {
  // A sale with several lines of one supplier counts as one order, hence DISTINCT. Suppliers
  // without a completed and paid sale do not appear.
  const rows = await db.select<{ id: number; name: string; orders: number; revenue: number }>(
    `SELECT suppliers.supplier_id AS id, suppliers.name, COUNT(DISTINCT sales.sale_id) AS orders,
       SUM(items.line_total) AS revenue
     FROM suppliers
     JOIN supplier_products AS links ON links.supplier_id = suppliers.supplier_id AND links.company_id = :companyId
     JOIN pos_sale_items AS items ON items.product_id = links.product_id
     JOIN pos_sales AS sales ON sales.sale_id = items.sale_id
     WHERE suppliers.company_id = :companyId AND sales.company_id = :companyId
       AND sales.status = 'COMPLETED' AND sales.payment_status = 'PAID'
     GROUP BY suppliers.supplier_id, suppliers.name ORDER BY revenue DESC, suppliers.supplier_id`,
    { companyId },
  );
  // A sale with goods of two suppliers is counted twice here, so this can exceed the number of
  // sales. It keeps the shares adding up to about 100.
  const totalOrders = sum(rows.map(row => row.orders));
  const totalRevenue = sum(rows.map(row => row.revenue));
  const contribution = rows.map(({ id, name, orders, revenue }) => ({
    supplierId: id,
    supplierName: name,
    orderCount: orders,
    percentage: percentOf(orders, totalOrders),
    revenue: roundMoney(revenue),
    revenuePercentage: percentOf(revenue, totalRevenue),
  }));
  return { contribution, totalOrders, totalRevenue };
}

/**
 * Gives text with one decimal: 1 of 3 is "33.3", so rounded shares may add up to 99.9. A total of
 * 0 gives "0.0" instead of a division by zero.
 */
const percentOf = (part: number, whole: number) => (whole > 0 ? (part / whole) * 100 : 0).toFixed(1);
