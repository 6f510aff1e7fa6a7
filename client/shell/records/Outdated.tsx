import { useSyncExternalStore } from 'react';
import { queryClient } from '../queryClient.ts';
import { useDateTime } from '../session/companySettings.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Notice } from '../ui/Signs.tsx';

const cache = queryClient.getQueryCache();

/** From when the oldest is that stands in sight and could not be read again; none when all is as it looks. */
function findOldest(): number | undefined {
  const failed = cache.getAll().filter(query => query.isActive() && query.state.error && query.state.data);
  return failed.length > 0 ? Math.min(...failed.map(({ state }) => state.dataUpdatedAt)) : undefined;
}

/** Says that what stands on the screen is older than it looks. */
export function Outdated() {
  const { t } = useTexts();
  const writeTime = useDateTime();
  const oldest = useSyncExternalStore(listener => cache.subscribe(listener), findOldest);
  return oldest && <Notice tone="warn">{t('controls.outdated', { time: writeTime(oldest) })}</Notice>;
}
