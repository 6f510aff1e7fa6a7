import { useDate } from '../shell/session/companySettings.ts';

/** Formats the date and time of a sale, which are those of the shop's clock: "23/12/2026 14:05". */
export function useSaleTime() {
  const writeDate = useDate();
  return (time: string) => `${writeDate(time)} ${time.slice(11, 16)}`;
}
