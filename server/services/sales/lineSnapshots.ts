import { HttpError } from '../../lib/errors.ts';
import type { ModelRecord } from '../../lib/model/record.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import type { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import type { Presentation, RequestedLine, SaleLine } from './saleLines.ts';

/** A line of a stored sale. */
export type SoldLine = Omit<RecordOf<typeof PosSaleItem>, keyof ModelRecord>;

type Snapshot = Pick<
  SaleLine,
  'presentation_name' | 'presentation_equivalence_units' | 'presentation_sale_price' | 'presentation_unit_id'
>;

/**
 * Finds the stored line that a requested line repeats. A request that names a missing line is refused: another user has
 * changed the sale since, and that change would be overwritten.
 */
export function findSoldLine(
  line: RequestedLine,
  soldLines: readonly SoldLine[],
  itemId: number | undefined,
) {
  const { product_id, presentation_id, presentation_equivalence_units: units, unit_price } = line;
  const isNamed = (sold: SoldLine) => sold.item_id === itemId;
  if (itemId && !soldLines.some(isNamed))
    throw new HttpError(400, 'Otra persona cambió la venta. Ábrela de nuevo.');
  const alike = soldLines.filter(
    sold =>
      sold.product_id === product_id &&
      sold.presentation_id === presentation_id &&
      (!units || units === sold.presentation_equivalence_units),
  );
  return alike.find(isNamed) ?? alike.find(sold => sold.unit_price === unit_price) ?? alike[0];
}

/** Presentation of a new line. It has the size with which it was ordered: the catalog may have changed since. */
export const snapshotFromCatalog = (
  presentation: Presentation | undefined,
  { presentation_equivalence_units: ordered }: RequestedLine,
): Snapshot | undefined =>
  presentation && {
    presentation_name: presentation.name,
    presentation_equivalence_units: ordered || presentation.equivalence_units || null,
    presentation_sale_price: presentation.sale_price || null,
    presentation_unit_id: presentation.presentation_unit_id,
  };

/**
 * Snapshot of the presentation for a sale line. A name in the request takes precedence; a size without a presentation is
 * ignored.
 */
export function snapshotOf(line: RequestedLine, presentation: Snapshot | undefined): Snapshot {
  return {
    presentation_name: line.presentation_name ?? presentation?.presentation_name ?? null,
    presentation_equivalence_units: presentation?.presentation_equivalence_units ?? null,
    presentation_sale_price: presentation
      ? presentation.presentation_sale_price
      : line.presentation_sale_price,
    presentation_unit_id: presentation?.presentation_unit_id ?? null,
  };
}
