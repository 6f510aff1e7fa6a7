import { formatMoney } from '../../../shared/money.ts';
import { useReading } from '../records/useReading.ts';
import { type DateValue, formatDisplayDate, formatDisplayDateTime } from '../values/times.ts';
import { usePermissions } from './permissions.ts';
import { type CompanySettings, useSession } from './session.ts';

/** How the company of the signed-in user writes money and dates. Who may not read it works with the user's record. */
export function useSettings() {
  const { hasPermission } = usePermissions();
  const company = useSession()?.user.company;
  const { data } = useReading<CompanySettings>('/companies/current', {
    enabled: hasPermission('company', 'read'),
    staleTime: 300_000,
  });
  const settings: Partial<CompanySettings> = data ?? company ?? {};
  return {
    name: settings.name,
    logo: settings.logo_url,
    currency: settings.currency || 'COP',
    dateFormat: settings.date_format || 'DD/MM/YYYY',
    timezone: settings.timezone || 'America/Bogota',
  };
}

/** Writes amounts in the company's currency, and a dash where there is none. */
export function useMoney() {
  const { currency } = useSettings();
  return (amount: number | undefined) => formatMoney(amount, currency);
}

/** Writes days in the company's format, as they are in its time zone. */
export function useDate() {
  const { dateFormat, timezone } = useSettings();
  return (day: DateValue) => formatDisplayDate(day, dateFormat, timezone);
}

/** Writes days with their time in the company's format and time zone. */
export function useDateTime() {
  const { dateFormat, timezone } = useSettings();
  return (moment: DateValue) => formatDisplayDateTime(moment, dateFormat, timezone);
}
