/** Rounds halves up, as one does by hand: 1.005 becomes 1.01, although 1.005 * 100 is 100.49999999999999. */
export function roundTo(value: number, places: number): number {
  const unit = 10 ** places;
  // A number holds fifteen digits for certain; what stands behind them is noise.
  return Math.floor(Number((value * unit).toPrecision(15)) + 0.5) / unit;
}

export const roundQuantity = (quantity: number) => roundTo(quantity, 6);

/** Whatever is not rounded to nothing can be stored, moved and sold. */
export const LEAST_QUANTITY = 0.000001;

/** What was measured, with the decimals of its unit. Less than these can tell stays as it is, so that a rest can go. */
export const roundMeasured = (quantity: number, places: number) =>
  quantity < 10 ** -places ? roundQuantity(quantity) : roundTo(quantity, places);

/** Where large amounts have left a small one, their noise lies further in front, but still behind all that is sold. */
export const roundMoney = (amount: number) => roundTo(roundQuantity(amount), 2);

export const toCents = (amount: number) => roundTo(amount * 100, 0);

/** Splits an amount by weights into shares of whole cents. The last one also gets what the rounding left over. */
export function splitAmount(amount: number, weights: readonly number[], round = Math.floor): number[] {
  const cents = toCents(amount);
  const shares = weights.map(weight => round(roundTo((cents * weight) / sum(weights), 4)));
  const left = cents - sum(shares);
  return shares.map((share, index) => (index === shares.length - 1 ? share + left : share) / 100);
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

type DiscountAndTax = Record<'discount' | 'tax', number>;
type LineAmounts = Record<'quantity' | 'unit_price', number> & DiscountAndTax;

/** Adds the lines up as they are, with what is given or charged beside them, and rounds once. */
export function totalsOf(lines: readonly LineAmounts[], beside: DiscountAndTax) {
  const subtotal = sum(lines.map(line => line.quantity * line.unit_price));
  const discount = sum(lines.map(line => line.discount)) + beside.discount;
  const tax = sum(lines.map(line => line.tax)) + beside.tax;
  return {
    subtotal: roundMoney(subtotal),
    discount: roundMoney(discount),
    tax: roundMoney(tax),
    total_amount: roundMoney(subtotal - discount + tax),
  };
}

/** A sale keeps whole amounts alone: what its lines do not explain was given or charged on the sale itself. */
export function amountsBesideLines(sale: DiscountAndTax, lines: readonly DiscountAndTax[]): DiscountAndTax {
  const beside = (name: keyof DiscountAndTax) =>
    roundMoney(lines.reduce((left, line) => left - line[name], sale[name]));
  return { discount: beside('discount'), tax: beside('tax') };
}

/** "1.234.567", "1,234.50" and "50.000", but not "0.125", where the mark can only be the decimal one. */
const WITH_THOUSANDS = /^(?!0[.,]\d{3}$)\d+([.,])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d*)?$/;
const PLAIN = /^(?=.*\d)\d*[.,]?\d*$/;

/**
 * The money that somebody typed, with points and commas as in Colombia or the other way round. What cannot be read
 * is no amount: the form refuses it and never takes it for 0.
 */
export function readAmount(text: string): number | undefined {
  const typed = text.trim();
  const thousands = WITH_THOUSANDS.exec(typed)?.[1];
  if (!thousands && !PLAIN.test(typed)) return undefined;
  const digits = thousands ? typed.replaceAll(thousands, '') : typed;
  return Number(digits.replace(',', '.'));
}

/** A quantity that somebody typed. A single mark stands before its decimals: 1.500 is one and a half. */
export function readQuantity(text: string): number | undefined {
  const typed = text.trim();
  const quantity = PLAIN.test(typed) ? Number(typed.replace(',', '.')) : readAmount(typed);
  return quantity === undefined ? undefined : roundQuantity(quantity);
}
