/*
 * Turns the form of a manual stock movement into column values, or refuses it with status 400. The
 * caller adds product, location and creator, which are left out of the result; here the first two
 * are only checked for presence.
 */
import { roundQuantity } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import type { FormColumns, RecordOf } from '../../lib/model/types.ts';
import type { StockMovement } from '../../model/catalog/stockMovement.ts';
import { readNumber, readText } from '../../utils/input.ts';

type Row = RecordOf<typeof StockMovement>;

/** Types for manual movements. Sales create their own. */
export const MANUAL_TYPES = ['OPENING_STOCK', 'ADJUSTMENT', 'TRANSFER', 'ORDER_PURCHASE'];
/**
 * These bring goods in, so `readMovement` refuses them with any other direction than IN.
 */
const ENTRY_TYPES = ['OPENING_STOCK', 'ORDER_PURCHASE'];

/** Reads and checks a manual movement, apart from its product and location. */
export function readMovement(form: Record<string, unknown>) {
  // A missing quantity becomes 0 and fails the same check as a typed 0. The check sees the rounded
  // value, so a quantity that rounds to 0 is refused too.
  const quantity = roundQuantity(readNumber(form.quantity) ?? 0);
  const movement_type = readText(form.movement_type)?.toUpperCase() ?? '';
  const reference_type = readText(form.reference_type)?.toUpperCase() ?? '';
  const description = readText(form.description) || null;
  // Only the first fault is reported, so the order matters: an empty `reference_type` would also
  // fail the list of allowed values, but gets the clearer message that it is required.
  // ORDER_PURCHASE with OUT and no description is refused for its direction, not for the
  // description.
  refuseFirst([
    [!form.product_id, 'Product ID is required'],
    [!form.location_id, 'Location ID is required'],
    [quantity <= 0, 'Quantity must be greater than 0'],
    [!movement_type, 'Movement type is required (IN or OUT)'],
    [!reference_type, 'Reference type is required (OPENING_STOCK, ADJUSTMENT, TRANSFER, or ORDER_PURCHASE)'],
    [
      !MANUAL_TYPES.includes(reference_type),
      `Invalid reference_type. Allowed values: ${MANUAL_TYPES.join(', ')}`,
    ],
    [
      ENTRY_TYPES.includes(reference_type) && movement_type !== 'IN',
      `${reference_type} can only have movement_type IN`,
    ],
    [
      movement_type === 'OUT' && !description,
      'La descripción es obligatoria para registrar una salida de stock',
    ],
  ]);
  // Lot and expiration date are kept only for entries. For OUT they become null, even if the form
  // has them.
  const isEntry = movement_type === 'IN';
  return {
    quantity,
    // The model refuses other values.
    movement_type: movement_type as Row['movement_type'],
    reference_type: reference_type as Row['reference_type'],
    reference_id: (form.reference_id || null) as Row['reference_id'],
    description,
    lot_number: (isEntry && readText(form.lot_number)) || null,
    expiration_date: (isEntry && readText(form.expiration_date)) || null,
  } satisfies FormColumns<typeof StockMovement, 'product_id' | 'location_id' | 'created_by'>;
}

function refuseFirst(faults: [isFaulty: boolean, message: string][]) {
  const fault = faults.find(([isFaulty]) => isFaulty);
  if (fault) throw new HttpError(400, fault[1]);
}
