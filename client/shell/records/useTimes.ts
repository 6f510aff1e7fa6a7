import { useDateTime } from '../session/companySettings.ts';
import { useTexts } from '../texts/useTexts.ts';
import type { Details } from '../ui/DetailsList.tsx';

/** Since when a record is there, and how old what it says is. */
export function useTimes() {
  const { t } = useTexts();
  const write = useDateTime();
  return ({ created_at, updated_at }: { created_at?: string; updated_at?: string }): Details => [
    [t('fallback.createdAt'), write(created_at)],
    [t('fallback.lastUpdated'), write(updated_at)],
  ];
}
