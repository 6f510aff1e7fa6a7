import { roundMoney, roundTo } from './amounts.ts';

// Currency formats. Stored totals keep their cents for taxes and invoices; amounts that are paid, owed or counted are
// rounded as they are displayed.

/** Number of displayed decimals. */
export const digitsOf = (currency: string) => (currency === 'COP' ? 0 : 2);

/** Rounds an amount as it is displayed: pesos have no cents. */
export const roundToCurrency = (amount: number, currency: string) =>
  roundTo(roundMoney(amount), digitsOf(currency));

/** Difference of two amounts as displayed: zero if both look the same. */
export const difference = (amount: number, other: number, currency: string) =>
  roundMoney(roundToCurrency(amount, currency) - roundToCurrency(other, currency));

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

/** Cache of formatters, because creating one is far slower than using it, and a long table has many cells. */
const moneyFormats = new Map<string, Intl.NumberFormat>();

function moneyFormat(currency: string, digits = digitsOf(currency)): Intl.NumberFormat {
  const key = `${currency} ${digits}`;
  const format =
    moneyFormats.get(key) ??
    new Intl.NumberFormat(LOCALES[currency] ?? 'en-US', {
      style: 'currency',
      currency,
      minimumFractionDigits: digits,
      maximumFractionDigits: digits,
    });
  moneyFormats.set(key, format);
  return format;
}

type Amount = number | string | null | undefined;

/** Formats an amount that is paid, owed or counted. */
export const formatMoney = (value: Amount, currency = 'COP') => format(value, currency, digitsOf(currency));

/** Formats the price of one unit with its cents, also in pesos: a gram can cost 4.20, and a thousand are sold. */
export const formatUnitPrice = (price: number | undefined, currency: string) =>
  format(price, currency, Number.isInteger(roundMoney(price ?? 0)) ? digitsOf(currency) : 2);

function format(value: Amount, currency: string, digits: number): string {
  const amount = typeof value === 'string' ? Number.parseFloat(value) : (value ?? Number.NaN);
  if (Number.isNaN(amount)) return '—';
  try {
    return moneyFormat(currency, digits).format(roundTo(roundMoney(amount), digits));
  } catch {
    return `${currency} ${amount.toFixed(2)}`;
  }
}

/** Currency symbol for input fields: "$", "€", or the currency code if there is no symbol. */
export function currencySign(currency: string): string {
  try {
    const parts = moneyFormat(currency).formatToParts(0);
    return parts.find(({ type }) => type === 'currency')?.value ?? currency;
  } catch {
    return currency;
  }
}
