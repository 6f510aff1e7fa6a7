import { useSettings } from '../shell/session/companySettings.ts';
import { formatDisplayDate } from '../shell/values/formatting.ts';

/** Writes the day and the time of a sale, as the clock of the shop showed them: "23/12/2026 14:05". */
export function useSaleTime() {
  const { dateFormat } = useSettings();
  return (time: string) => `${formatDisplayDate(time, dateFormat)} ${time.slice(11, 16)}`;
}
