import { QueryObserver } from '@tanstack/react-query';
import { expect, onTestFinished, test } from 'vitest';
import { invalidateQueries, queryClient } from '../../client/shell/queryClient.ts';

test('a list that was still being read for the first time during a change is read again', async () => {
  const stored: string[] = [];
  const firstReading = Promise.withResolvers<string[]>();
  let readings = 0;
  const queryFn = () => {
    readings += 1;
    return readings === 1 ? firstReading.promise : [...stored];
  };
  const list = new QueryObserver(queryClient, { queryKey: ['movements'], queryFn });
  onTestFinished(list.subscribe(() => {}));
  stored.push('expense');
  const refreshed = invalidateQueries();
  firstReading.resolve([]);
  await refreshed;
  expect(list.getCurrentResult().data).toEqual(['expense']);
});
