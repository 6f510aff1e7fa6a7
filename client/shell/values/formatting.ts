/** "1200,5": a quantity without thousands separators. */
export const writePlain = (quantity: number) => String(quantity).replace('.', ',');

const quantityFormat = new Intl.NumberFormat('es-CO', { maximumFractionDigits: 6 });

/** "1.200,5": a quantity as the shop writes it. */
export const formatQuantity = (quantity: number): string => quantityFormat.format(quantity);
