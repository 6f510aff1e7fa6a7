import { useSettings } from '../../shell/session/companySettings.ts';
import { formatDisplayDate } from '../../shell/values/times.ts';

/** Current date in the time zone of the shop. */
export function useToday(): string {
  const { timezone } = useSettings();
  return formatDisplayDate(new Date(), 'YYYY-MM-DD', timezone);
}
