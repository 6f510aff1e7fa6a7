/** Rounds halves up, as one does by hand: 1.005 becomes 1.01, although 1.005 * 100 is 100.49999999999999. */
export function roundTo(value: number, places: number): number {
  const unit = 10 ** places;
  // A number holds fifteen digits for certain; what stands behind them is noise.
  return Math.floor(Number((value * unit).toPrecision(15)) + 0.5) / unit;
}

export const roundMoney = (amount: number) => roundTo(amount, 2);

export const roundQuantity = (quantity: number) => roundTo(quantity, 6);

export const toCents = (amount: number) => roundTo(amount * 100, 0);

/** Two sums are the same when they differ by a cent at most, which the rounding of their parts can cost. */
export function amountsMatch(left: number, right: number): boolean {
  return Math.abs(toCents(left) - toCents(right)) <= 1;
}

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
