import { useQuery } from '@tanstack/react-query';
import type { AnalysisTrouble } from '../../../server/services/reports/analyses/analysisService.ts';
import { RequestError, request } from '../../shell/session/api.ts';

/** Minimum duration of the loading state, so that its text can be read. */
const MIN_WAIT_MS = 5000;

const delay = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

/** Reason from the server why there is no result, if it gives one. */
export const troubleOf = (error: unknown) =>
  error instanceof RequestError
    ? (error.data as { trouble?: AnalysisTrouble } | undefined)?.trouble
    : undefined;

const API_KEY_TROUBLES: unknown[] = ['keyMissing', 'keyRefused'] satisfies AnalysisTrouble[];

/** Query for an analysis, sent once per visit to its screen. */
export const useAnalysis = <Result>(path: string) =>
  useQuery({
    queryKey: [path],
    queryFn: async () => {
      const wait = delay(MIN_WAIT_MS);
      try {
        const { data } = await request<Result>(path, { asksOutside: true });
        await wait;
        return data;
      } catch (error) {
        if (!API_KEY_TROUBLES.includes(troubleOf(error))) await wait;
        throw error;
      }
    },
    // No refetching, because each response of the language model costs money.
    staleTime: 'static',
    refetchInterval: false,
    gcTime: 0,
  });
