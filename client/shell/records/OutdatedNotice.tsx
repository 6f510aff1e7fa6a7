import { useSyncExternalStore } from 'react';
import { queryClient } from '../queryClient.ts';
import { useDateTime } from '../session/companySettings.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Notice } from '../ui/Signs.tsx';

const cache = queryClient.getQueryCache();

/** Time of the oldest visible data that could not be read again; undefined if everything is current. */
function findOldestFailedTime(): number | undefined {
  const failed = cache.getAll().filter(query => query.isActive() && query.state.error && query.state.data);
  return failed.length > 0 ? Math.min(...failed.map(({ state }) => state.dataUpdatedAt)) : undefined;
}

/** Warns that data on the screen is outdated. */
export function OutdatedNotice() {
  const { t } = useTexts();
  const formatTime = useDateTime();
  const oldest = useSyncExternalStore(listener => cache.subscribe(listener), findOldestFailedTime);
  return oldest && <Notice tone="warn">{t('controls.outdated', { time: formatTime(oldest) })}</Notice>;
}
