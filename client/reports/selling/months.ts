import type { Language } from '../../shell/texts/language.ts';

const LOCALES: Record<Language, string> = { es: 'es-CO', en: 'en-US' };
const MONTHS = 12;

/** "Marzo de 2026", or "March 2026". */
export function nameOfMonth(month: string, language: Language): string {
  const options = { month: 'long', year: 'numeric', timeZone: 'UTC' } as const;
  const name = new Date(`${month}-01T00:00:00Z`).toLocaleDateString(LOCALES[language], options);
  return name.charAt(0).toUpperCase() + name.slice(1);
}

/** The month of a day and those before it, a year in all. */
export function recentMonthOptions(today: string): string[] {
  const [year = 0, month = 0] = today.split('-').map(Number);
  return Array.from({ length: MONTHS }, (_, ago) =>
    new Date(Date.UTC(year, month - 1 - ago)).toISOString().slice(0, 7),
  );
}
