import type { UseFormReturn } from 'react-hook-form';
import { fieldsOf, rulesOf } from '../../shell/records/validationRules.ts';
import type { Translate } from '../../shell/texts/translator.ts';
import { readQuantity } from '../../shell/values/amounts.ts';

/** Movement types for manual entry. Sales record their own movements. */
export const MANUAL_TYPES = ['ADJUSTMENT', 'OPENING_STOCK', 'TRANSFER', 'ORDER_PURCHASE'] as const;

/** Selections that may be preset when the form opens. */
export interface MovementPreset {
  reference_type: (typeof MANUAL_TYPES)[number];
  movement_type: 'IN' | 'OUT';
  product_id: number;
  location_id: number;
}

export const newMovement = (preset: Partial<MovementPreset>) => ({
  reference_type: preset.reference_type ?? '',
  movement_type: preset.movement_type ?? '',
  product_id: String(preset.product_id ?? ''),
  location_id: String(preset.location_id ?? ''),
  quantity: '',
  lot_number: '',
  expiration_date: '',
  description: '',
});

/** Values of the form, as typed and selected. */
export type MovementValues = ReturnType<typeof newMovement>;

export type MovementForm = UseFormReturn<MovementValues>;

/** Props of a select whose value the form holds. */
export const selectPropsOf = (form: MovementForm, field: keyof MovementPreset, t: Translate) => ({
  // Not the `required` of react-hook-form: it reads the select element, which lacks a record created a moment ago.
  ...fieldsOf(form)(field, rulesOf(t).required),
  value: form.watch(field),
});

export const isIncomingOnly = (type: string) => type === 'OPENING_STOCK' || type === 'ORDER_PURCHASE';

/** Request body. Only incoming goods have a lot and an expiry date. */
export function movementBodyOf(values: MovementValues) {
  const { lot_number, expiration_date, description, ...movement } = values;
  const arrival = {
    lot_number: lot_number.trim() || undefined,
    expiration_date: expiration_date || undefined,
  };
  return {
    ...movement,
    product_id: Number(values.product_id),
    location_id: Number(values.location_id),
    quantity: readQuantity(values.quantity),
    description: description.trim() || undefined,
    ...(values.movement_type === 'IN' && arrival),
  };
}
