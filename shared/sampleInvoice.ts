/** Sample invoice for tests of the connection. Tax and discount are amounts, not rates. */
export const sampleTestInvoicePayload = {
  client: { name: 'Consumidor final', identification_number: '222222222222', email: '', address: '' },
  items: [{ name: 'Producto POS', sku: 'SKU-001', quantity: 1, unit_price: 10_000, tax: 1900, discount: 0 }],
  tax: 1900,
  discount: 0,
  total_amount: 11_900,
};
