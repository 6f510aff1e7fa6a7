import type { Language } from '../../shell/texts/language.ts';
import { formatShopTime } from '../../shell/values/times.ts';

/** "Marzo de 2026", or "March 2026". */
export function nameOfMonth(month: string, language: Language): string {
  const name = formatShopTime(`${month}-01`, 'month', language);
  return name.charAt(0).toUpperCase() + name.slice(1);
}

/** The month of `today` and the previous ones, the newest first. */
export function recentMonthOptions(today: string, years = 1): string[] {
  const [year = 0, month = 0] = today.split('-').map(Number);
  return Array.from({ length: 12 * years }, (_, ago) =>
    new Date(Date.UTC(year, month - 1 - ago)).toISOString().slice(0, 7),
  );
}
