import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatShopTime } from '../../shell/values/times.ts';

/** Formats days and times in the time zone of the shop: "mié, 23 de dic" and "06:02 a. m.". */
export function useShopTimeFormat() {
  const { language } = useTexts();
  return {
    writeDay: (day: string) => formatShopTime(day, 'day', language),
    writeTime: (time: string) => formatShopTime(time, 'time', language),
  };
}
