/** "1200,5": a quantity without marks between thousands. */
export const writePlain = (quantity: number) => String(quantity).replace('.', ',');

const quantityFormat = new Intl.NumberFormat('es-CO', { maximumFractionDigits: 6 });

/** "1.200,5", as the shop writes what it counts and measures. */
export const formatQuantity = (quantity: number): string => quantityFormat.format(quantity);
