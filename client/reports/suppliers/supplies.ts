import type { getSupplierSupplyAnalysis } from '../../../server/services/reports/supplierReport.ts';
import type { Answer } from '../../shell/records/served.ts';
import { sumOf } from '../frame/reportRows.ts';

export const NAME = 'supplier-supply-analysis';

export type SupplierSupply = Answer<typeof getSupplierSupplyAnalysis>[number];

/** What a supplier delivered of a product to a location. */
export type Supply = SupplierSupply['products'][number] & Pick<SupplierSupply, 'supplier'>;

export const suppliesOf = (entries: SupplierSupply[]): Supply[] =>
  entries.flatMap(({ supplier, products }) => products.map(line => ({ ...line, supplier })));

export const totalOf = (supplies: readonly Supply[]) => sumOf(supplies, supply => supply.total_supplied);

/** The later ones are greater, as texts too. */
export const lastDateOf = (supplies: readonly Supply[]) =>
  supplies
    .flatMap(supply => supply.last_supply_date ?? [])
    .sort()
    .at(-1);
