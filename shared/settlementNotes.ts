/** Notes of payments on account, for a single sale or for all debts of a client. */
export const noteOfSale = (invoice: string | null | undefined) => `Abono factura ${invoice}`;
export const noteOfClient = (client: string) => `Abono cuenta ${client}`;

/** True for the note of a payment on account. A sale with such a payment can no longer be changed. */
export const isSettlementNote = (notes: string | null): boolean =>
  /^\s*abono (cuenta|factura)/i.test(notes ?? '');
