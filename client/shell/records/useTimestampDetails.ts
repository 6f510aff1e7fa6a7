import { useDateTime } from '../session/companySettings.ts';
import { useTexts } from '../texts/useTexts.ts';
import type { Details } from '../ui/DetailsList.tsx';

/** Details with the times when a record was created and last changed. */
export function useTimestampDetails() {
  const { t } = useTexts();
  const formatTime = useDateTime();
  return ({ created_at, updated_at }: { created_at?: string; updated_at?: string }): Details => [
    [t('fallback.createdAt'), formatTime(created_at)],
    [t('fallback.lastUpdated'), formatTime(updated_at)],
  ];
}
