import { roundMoney, roundTo } from './amounts.ts';

// How a company writes its money. Sums keep their cents for taxes and invoices; what people pay, owe and count is what
// they read.

/** Behind the decimal mark. */
export const digitsOf = (currency: string) => (currency === 'COP' ? 0 : 2);

/** An amount as people read it: pesos have no cents. */
export const asWritten = (amount: number, currency: string) =>
  roundTo(roundMoney(amount), digitsOf(currency));

/** By how much an amount is more than another one for whoever reads them: not at all where both are written alike. */
export const difference = (amount: number, other: number, currency: string) =>
  roundMoney(asWritten(amount, currency) - asWritten(other, currency));

const LOCALES: Record<string, string> = {
  COP: 'es-CO',
  USD: 'en-US',
  EUR: 'de-DE',
  GBP: 'en-GB',
  INR: 'en-IN',
  JPY: 'ja-JP',
  CNY: 'zh-CN',
  AUD: 'en-AU',
  CAD: 'en-CA',
  CHF: 'de-CH',
  SEK: 'sv-SE',
};

/** Making a formatter costs far more than using it, and a long table has many cells. */
const moneyFormats = new Map<string, Intl.NumberFormat>();

function moneyFormat(currency: string, mostDigits = digitsOf(currency)): Intl.NumberFormat {
  const key = `${currency} ${mostDigits}`;
  const format =
    moneyFormats.get(key) ??
    new Intl.NumberFormat(LOCALES[currency] ?? 'en-US', {
      style: 'currency',
      currency,
      minimumFractionDigits: digitsOf(currency),
      maximumFractionDigits: mostDigits,
    });
  moneyFormats.set(key, format);
  return format;
}

/** More digits are for prices alone, which nobody hands over: a millilitre can cost two and a half. */
export function formatMoney(
  value: number | string | null | undefined,
  currency = 'COP',
  mostDigits?: number,
): string {
  const amount = typeof value === 'string' ? Number.parseFloat(value) : (value ?? Number.NaN);
  if (Number.isNaN(amount)) return '—';
  try {
    return moneyFormat(currency, mostDigits).format(mostDigits ? amount : asWritten(amount, currency));
  } catch {
    return `${currency} ${amount.toFixed(2)}`;
  }
}

/** What stands before an amount that is typed: "$", "€", or the code of a currency that has no sign. */
export function currencySign(currency: string): string {
  try {
    const parts = moneyFormat(currency).formatToParts(0);
    return parts.find(({ type }) => type === 'currency')?.value ?? currency;
  } catch {
    return currency;
  }
}
