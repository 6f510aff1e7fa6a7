import { useDate } from '../shell/session/companySettings.ts';

/** Writes the day and the time of a sale, as the clock of the shop showed them: "23/12/2026 14:05". */
export function useSaleTime() {
  const writeDate = useDate();
  return (time: string) => `${writeDate(time)} ${time.slice(11, 16)}`;
}
