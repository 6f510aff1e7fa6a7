import { formatMoney, formatUnitPrice } from '../../../shared/money.ts';
import { useApiQuery } from '../records/useApiQuery.ts';
import { type DateValue, formatDisplayDate, formatDisplayDateTime } from '../values/times.ts';
import { usePermissions } from './permissions.ts';
import { type CompanySettings, currentCurrency, useSession } from './session.ts';

/** Currency, formats and name of the company. Users who may not read the company get them from their own profile. */
export function useSettings() {
  const { hasPermission } = usePermissions();
  const company = useSession()?.user.company;
  const { data } = useApiQuery<CompanySettings>('/companies/current', {
    enabled: hasPermission('company', 'read'),
    staleTime: 300_000,
  });
  const settings: Partial<CompanySettings> = data ?? company ?? {};
  return {
    name: settings.name,
    logo: settings.logo_url,
    currency: currentCurrency(),
    dateFormat: settings.date_format || 'DD/MM/YYYY',
    timezone: settings.timezone || 'America/Bogota',
  };
}

/** Formats amounts in the company's currency; a missing one is a dash. */
export function useMoney() {
  const { currency } = useSettings();
  return (amount: number | undefined) => formatMoney(amount, currency);
}

/** Formats prices of one unit, which have cents also in pesos. */
export function useUnitPrice() {
  const { currency } = useSettings();
  return (price: number | undefined) => formatUnitPrice(price, currency);
}

/** Formats dates in the company's format and time zone. */
export function useDate() {
  const { dateFormat, timezone } = useSettings();
  return (day: DateValue) => formatDisplayDate(day, dateFormat, timezone);
}

/** Formats dates with their time in the company's format and time zone. */
export function useDateTime() {
  const { dateFormat, timezone } = useSettings();
  return (moment: DateValue) => formatDisplayDateTime(moment, dateFormat, timezone);
}
