/** Rounds half up without floating-point errors: 1.005 becomes 1.01, although 1.005 * 100 is 100.49999999999999. */
export function roundTo(value: number, places: number): number {
  const unit = 10 ** places;
  // Floating-point numbers are exact to fifteen significant digits; further ones are rounding errors.
  return Math.floor(Number((value * unit).toPrecision(15)) + 0.5) / unit;
}

export const roundQuantity = (quantity: number) => roundTo(quantity, 6);

/** Smallest quantity that `roundQuantity` does not round to zero. */
export const MIN_QUANTITY = 0.000001;

/** Rounds to the decimals of a unit. Smaller quantities keep their decimals, so that a remainder can be sold. */
export const roundMeasured = (quantity: number, places: number) =>
  quantity < 10 ** -places ? roundQuantity(quantity) : roundTo(quantity, places);

/** Rounds to cents. `roundQuantity` first removes floating-point errors, which are larger after subtractions. */
export const roundMoney = (amount: number) => roundTo(roundQuantity(amount), 2);

/**
 * Rounds a calculated price to cents. Undefined if that changes it by more than one in a hundred: at 4.50 a kilogram, a
 * gram would cost 0 or twice as much.
 */
export function roundPrice(price: number): number | undefined {
  const rounded = roundMoney(price);
  return Math.abs(rounded - price) > price / 100 ? undefined : rounded;
}

export const toCents = (amount: number) => roundTo(amount * 100, 0);

/**
 * Splits an amount by weights into shares of whole cents. The last share includes the rounding difference. If the
 * shares are rounded up, the last ones can be zero.
 */
export function splitAmount(amount: number, weights: readonly number[], round = Math.floor): number[] {
  const [cents, total] = [toCents(amount), sum(weights)];
  let left = cents;
  return weights.map((weight, index) => {
    const isLast = index === weights.length - 1;
    const share = isLast ? left : Math.min(left, round(roundTo((cents * weight) / (total || 1), 4)));
    left -= share;
    return share / 100;
  });
}

export const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

type DiscountAndTax = Record<'discount' | 'tax', number>;
type LineAmounts = Record<'quantity' | 'unit_price', number> & DiscountAndTax;

/**
 * Sums the lines with the discount and tax outside the lines, and rounds only the sums. The subtotal includes the
 * rounding difference, so that the amounts on a receipt add up to the total.
 */
export function totalsOf(lines: readonly LineAmounts[], beside: DiscountAndTax) {
  const gross = sum(lines.map(line => line.quantity * line.unit_price));
  const discounts = sum(lines.map(line => line.discount)) + beside.discount;
  const taxes = sum(lines.map(line => line.tax)) + beside.tax;
  const [discount, tax] = [roundMoney(discounts), roundMoney(taxes)];
  const total_amount = roundMoney(gross - discounts + taxes);
  return { subtotal: roundMoney(total_amount + discount - tax), discount, tax, total_amount };
}

/** Discount and tax on the sale itself: the stored totals of the sale minus the amounts of its lines. */
export function saleLevelAmounts(sale: DiscountAndTax, lines: readonly DiscountAndTax[]): DiscountAndTax {
  const beside = (name: keyof DiscountAndTax) =>
    roundMoney(lines.reduce((left, line) => left - line[name], sale[name]));
  return { discount: beside('discount'), tax: beside('tax') };
}

/** Matches "1.234.567", "1,234.50" and "50.000", but not "0.125", where the mark can only be the decimal one. */
const THOUSANDS_SEPARATORS = /^(?!0[.,]\d{3}$)\d{1,3}([.,])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d*)?$/;
const SINGLE_DECIMAL_MARK = /^(?=.*\d)\d*[.,]?\d*$/;
/** At most two decimals: no more are stored, and in "50.0000" a digit may be missing or one too many. */
const MONEY = /^(?=.*\d)\d*[.,]?\d{0,2}$/;

function withoutThousands(typed: string): string {
  const mark = THOUSANDS_SEPARATORS.exec(typed)?.[1];
  return mark ? typed.replaceAll(mark, '') : typed;
}

const parseDigits = (digits: string, pattern: RegExp) =>
  pattern.test(digits) ? Number(digits.replace(',', '.')) : undefined;

/**
 * Parses a typed amount with either point or comma as the decimal mark. Returns undefined for invalid input, which
 * forms must refuse and not treat as 0.
 */
export const readAmount = (text: string) => parseDigits(withoutThousands(text.trim()), MONEY);

/** Parses a typed percentage. Point and comma are always the decimal mark, because percentages have no thousands. */
export function readPercentage(text: string): number | undefined {
  const percentage = parseDigits(text.trim(), SINGLE_DECIMAL_MARK);
  return percentage === undefined ? undefined : roundTo(percentage, 4);
}

/** Parses a typed quantity. A single separator is the decimal mark: 1.500 is one and a half. */
export function readQuantity(text: string): number | undefined {
  const typed = text.trim();
  const quantity =
    parseDigits(typed, SINGLE_DECIMAL_MARK) ?? parseDigits(withoutThousands(typed), SINGLE_DECIMAL_MARK);
  return quantity === undefined ? undefined : roundQuantity(quantity);
}
