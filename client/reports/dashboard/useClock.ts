import { useTexts } from '../../shell/texts/useTexts.ts';
import { writeClock } from '../../shell/values/times.ts';

/** Formats days and times in the time zone of the shop: "mié, 23 de dic" and "06:02 a. m.". */
export function useClock() {
  const { language } = useTexts();
  return {
    writeDay: (day: string) => writeClock(day, 'day', language),
    writeTime: (time: string) => writeClock(time, 'time', language),
  };
}
