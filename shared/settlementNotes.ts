/** What a payment on account says: it pays a sale, or whatever a client owes. */
export const noteOfSale = (invoice: string | null | undefined) => `Abono factura ${invoice}`;
export const noteOfClient = (client: string) => `Abono cuenta ${client}`;

/** Whether the note of a payment says that it was paid on account. A sale with such a payment changes no more. */
export const isSettlementNote = (notes: string | null): boolean =>
  /^\s*abono (cuenta|factura)/i.test(notes ?? '');
