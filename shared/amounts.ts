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

/**
 * Splits an amount by weights into shares of whole cents. The last one also gets what the rounding left over; where all
 * is given away before, the last ones get nothing.
 */
export function splitAmount(amount: number, weights: readonly number[], round = Math.floor): number[] {
  const [cents, total] = [toCents(amount), sum(weights)];
  let left = cents;
  return weights.map((weight, index) => {
    const isLast = index === weights.length - 1;
    const share = isLast ? left : Math.min(left, round(roundTo((cents * weight) / total, 4)));
    left -= share;
    return share / 100;
  });
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

type DiscountAndTax = Record<'discount' | 'tax', number>;
type LineAmounts = Record<'quantity' | 'unit_price', number> & DiscountAndTax;

/**
 * Adds the lines up as they are, with what is given or charged beside them, and rounds once. What the parts lack or
 * exceed of the total when they are rounded, too, is in the subtotal: a receipt adds up.
 */
export function totalsOf(lines: readonly LineAmounts[], beside: DiscountAndTax) {
  const gross = sum(lines.map(line => line.quantity * line.unit_price));
  const given = sum(lines.map(line => line.discount)) + beside.discount;
  const charged = sum(lines.map(line => line.tax)) + beside.tax;
  const [discount, tax] = [roundMoney(given), roundMoney(charged)];
  const total_amount = roundMoney(gross - given + charged);
  return { subtotal: roundMoney(total_amount + discount - tax), discount, tax, total_amount };
}

/** A sale keeps whole amounts alone: what its lines do not explain was given or charged on the sale itself. */
export function amountsBesideLines(sale: DiscountAndTax, lines: readonly DiscountAndTax[]): DiscountAndTax {
  const beside = (name: keyof DiscountAndTax) =>
    roundMoney(lines.reduce((left, line) => left - line[name], sale[name]));
  return { discount: beside('discount'), tax: beside('tax') };
}

/** "1.234.567", "1,234.50" and "50.000", but not "0.125", where the mark can only be the decimal one. */
const WITH_THOUSANDS = /^(?!0[.,]\d{3}$)\d{1,3}([.,])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d*)?$/;
const PLAIN = /^(?=.*\d)\d*[.,]?\d*$/;
/** "50.0000" is none: nobody can tell whether a digit is missing, or which one is too many. */
const MONEY = /^(?=.*\d)(?:\d*[.,]?\d{0,2}|0[.,]\d+)$/;

function withoutThousands(typed: string): string {
  const mark = WITH_THOUSANDS.exec(typed)?.[1];
  return mark ? typed.replaceAll(mark, '') : typed;
}

const readDigits = (digits: string, form: RegExp) =>
  form.test(digits) ? Number(digits.replace(',', '.')) : undefined;

/**
 * The money that somebody typed, with points and commas as in Colombia or the other way round. What cannot be read
 * is no amount: the form refuses it and never takes it for 0.
 */
export const readAmount = (text: string) => readDigits(withoutThousands(text.trim()), MONEY);

/** A quantity that somebody typed. A single mark stands before its decimals: 1.500 is one and a half. */
export function readQuantity(text: string): number | undefined {
  const typed = text.trim();
  const quantity = readDigits(typed, PLAIN) ?? readDigits(withoutThousands(typed), PLAIN);
  return quantity === undefined ? undefined : roundQuantity(quantity);
}
