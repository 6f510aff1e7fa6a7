import { useTexts } from '../../shell/texts/useTexts.ts';
import { readClock } from './timeline.ts';

const LOCALES = { es: 'es-CO', en: 'en-US' };

/** Writes days and times as the clock of the shop showed them: "mié, 23 de dic" and "06:02 a. m.". */
export function useClock() {
  const { language } = useTexts();
  const write = (time: number, format: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(LOCALES[language], { ...format, timeZone: 'UTC' }).format(time);
  return {
    writeDay: (day: string) => write(Date.parse(day), { weekday: 'short', day: 'numeric', month: 'short' }),
    writeTime: (time: string) => write(readClock(time), { hour: '2-digit', minute: '2-digit', hour12: true }),
  };
}
