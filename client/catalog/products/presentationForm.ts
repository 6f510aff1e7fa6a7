import { readAmount, readQuantity, writeAmount, writeQuantity } from '../../shell/values/amounts.ts';
import type { Presentation } from '../records.ts';

/** What the form of a presentation holds, as it is typed and chosen. */
export interface PresentationValues {
  presentation_id?: number;
  presentation_unit_id: string;
  name: string;
  equivalence_units: string;
  sale_price: string;
  barcode: string;
  is_default: boolean;
  is_active: boolean;
  allows_decimal_quantity: boolean | null;
  quantity_step: string;
}

export const NEW_PRESENTATION: PresentationValues = {
  presentation_unit_id: '',
  name: '',
  equivalence_units: '1',
  sale_price: '0',
  barcode: '',
  is_default: false,
  is_active: true,
  allows_decimal_quantity: null,
  quantity_step: '',
};

/** Sold by exact measure, and not by the piece. */
export const isBulk = (row: PresentationValues) => row.allows_decimal_quantity === true;

/** Where a presentation says nothing of its quantities, its unit does. */
export function toPresentationFormValue(stored: Presentation): PresentationValues {
  const { presentationUnit: unit } = stored;
  const step = stored.quantity_step ?? unit?.quantity_step;
  return {
    presentation_id: stored.presentation_id,
    presentation_unit_id: String(stored.presentation_unit_id ?? ''),
    name: stored.name,
    equivalence_units: writeQuantity(stored.equivalence_units),
    sale_price: writeAmount(stored.sale_price),
    barcode: stored.barcode ?? '',
    is_default: stored.is_default,
    is_active: stored.is_active,
    allows_decimal_quantity: stored.allows_decimal_quantity ?? unit?.allows_decimals ?? null,
    quantity_step: step ? writeQuantity(step) : '',
  };
}

/** What the server stores. */
export const presentationOf = (values: PresentationValues) => ({
  ...values,
  presentation_unit_id: Number(values.presentation_unit_id) || null,
  equivalence_units: readQuantity(values.equivalence_units),
  sale_price: readAmount(values.sale_price),
  barcode: values.barcode.trim() || null,
  quantity_step: readQuantity(values.quantity_step) ?? null,
});
