import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Location } from '../../model/catalog/location.ts';
import { SupplierProduct } from '../../model/catalog/supplierProduct.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import { LINE_UNITS } from './reportSales.ts';

/** How much of a product went through a location, and when it was last seen there. */
interface Supply {
  product_id: number;
  location_id: number;
  quantity: number;
  date: string | null;
}

/** What the goods of each supplier came to at each location: what lies there, and what was sold there. */
export async function getSupplierSupplyAnalysis(company_id: number, locationIds: readonly number[]) {
  const links = await findLinks(company_id);
  if (links.length === 0) return [];
  const locations = await Location.findAll({
    where: { company_id, location_id: locationIds.length > 0 ? locationIds : undefined },
    columns: ['location_id', 'name', 'address'],
  });
  const keys = locations.map(({ location_id }) => location_id);
  const found = Map.groupBy(await findSupplies(company_id, keys), supply => supply.location_id);
  const supplies = locations.flatMap(location =>
    (found.get(location.location_id) ?? []).map(supply => ({ ...supply, location })),
  );
  const suppliesOf = Map.groupBy(supplies, supply => supply.product_id);
  // Most products were never at most locations, so nobody looks at all pairs of them.
  const linesOf = ({ product }: Link) =>
    product
      ? [...Map.groupBy(suppliesOf.get(product.product_id) ?? [], supply => supply.location)].flatMap(
          ([location, own]) => addUp(product, location, own),
        )
      : [];
  return [...Map.groupBy(links, link => link.supplier_id).values()]
    .flatMap(own => sumUp(own[0]?.supplier, own.flatMap(linesOf)))
    .toSorted((a, b) => b.total_quantity_supplied - a.total_quantity_supplied);
}

const findLinks = (company_id: number) =>
  SupplierProduct.findAll({
    where: { company_id },
    include: {
      supplier: { columns: ['supplier_id', 'name', 'contact_name', 'email', 'phone'] },
      product: { columns: ['product_id', 'name', 'sku', 'unit'] },
    },
    order: { supplier_product_id: 'asc' },
  });

type Link = Awaited<ReturnType<typeof findLinks>>[number];
type Place = Pick<RecordOf<typeof Location>, 'location_id' | 'name' | 'address'>;

/** A product at a location, unless there was never any of it. */
function addUp(product: NonNullable<Link['product']>, location: Place, supplies: readonly Supply[]) {
  const quantity = supplies.reduce((sum, supply) => sum + supply.quantity, 0);
  if (quantity <= 0) return [];
  const dates = supplies.flatMap(({ date }) => (date ? businessInstant(date) : []));
  return [{ product, location, quantity, last_supply_date: dates.sort().at(-1) ?? null }];
}

function sumUp(supplier: Link['supplier'] | undefined, lines: ReturnType<typeof addUp>) {
  if (!supplier || lines.length === 0) return [];
  return [
    {
      supplier,
      total_products: new Set(lines.map(({ product }) => product.product_id)).size,
      total_quantity_supplied: roundMoney(lines.reduce((sum, line) => sum + line.quantity, 0)),
      products: lines
        .map(({ quantity, ...line }) => ({ ...line, total_supplied: roundMoney(quantity) }))
        .toSorted((a, b) => b.total_supplied - a.total_supplied),
    },
  ];
}

const LINKED = 'SELECT product_id FROM supplier_products WHERE company_id = :companyId';

const findSupplies = (companyId: number, locationIds: readonly number[]): Promise<Supply[]> =>
  db.select(
    `SELECT product_id, location_id, COALESCE(quantity, 0) + COALESCE(reserved_quantity, 0) AS quantity,
       last_updated AS date
     FROM inventory WHERE product_id IN (${LINKED}) AND location_id IN (:locationIds)
     UNION ALL
     SELECT items.product_id, sales.location_id, SUM(${LINE_UNITS}), MAX(sales.sale_date)
     FROM pos_sale_items AS items JOIN pos_sales AS sales ON sales.sale_id = items.sale_id
     WHERE items.product_id IN (${LINKED}) AND sales.company_id = :companyId
       AND sales.status = 'COMPLETED' AND sales.payment_status = 'PAID' AND sales.location_id IN (:locationIds)
     GROUP BY items.product_id, sales.location_id`,
    { companyId, locationIds },
  );
