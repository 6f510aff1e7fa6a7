/*
 * Flattens the supplier report, which nests product lines under each supplier, into single rows
 * and adds up their quantities.
 */
import type { getSupplierSupplyAnalysis } from '../../../server/services/reports/supplierReport.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { sumBy } from '../frame/reportRows.ts';

type SupplierSupply = ResponseData<typeof getSupplierSupplyAnalysis>[number];

/** Deliveries of a product by a supplier to a location. */
export type Supply = SupplierSupply['products'][number] & Pick<SupplierSupply, 'supplier'>;

/**
 * A supplier with two product lines gives two rows that share one supplier object; without lines
 * it gives none.
 */
export const suppliesOf = (entries: SupplierSupply[]): Supply[] =>
  entries.flatMap(({ supplier, products }) => products.map(line => ({ ...line, supplier })));

export const totalQuantityOf = (supplies: readonly Supply[]) =>
  sumBy(supplies, supply => supply.total_supplied);
