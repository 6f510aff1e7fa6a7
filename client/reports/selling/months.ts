import type { Language } from '../../shell/texts/language.ts';
import { writeClock } from '../../shell/values/times.ts';

const MONTHS = 12;

/** "Marzo de 2026", or "March 2026". */
export function nameOfMonth(month: string, language: Language): string {
  const name = writeClock(`${month}-01`, 'month', language);
  return name.charAt(0).toUpperCase() + name.slice(1);
}

/** The month of a day and those before it, a year in all. */
export function recentMonthOptions(today: string): string[] {
  const [year = 0, month = 0] = today.split('-').map(Number);
  return Array.from({ length: MONTHS }, (_, ago) =>
    new Date(Date.UTC(year, month - 1 - ago)).toISOString().slice(0, 7),
  );
}
