import { useSettings } from '../../shell/session/companySettings.ts';
import { formatDisplayDate } from '../../shell/values/times.ts';

/** The day that it is in the shop, wherever this device is. */
export function useToday(): string {
  const { timezone } = useSettings();
  return formatDisplayDate(new Date(), 'YYYY-MM-DD', timezone);
}
