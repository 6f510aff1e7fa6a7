/** Whether the note of a payment says that it was paid on account. A sale with such a payment changes no more. */
export const isSettlementNote = (notes: string | null): boolean =>
  /^\s*abono (cuenta|factura)/i.test(notes ?? '');
