import { useQuery } from '@tanstack/react-query';
import type { AnalysisTrouble } from '../../../server/services/reports/analyses/analysisService.ts';
import { RequestError, request } from '../../shell/session/api.ts';

/** What is being prepared can be read before it gives way to the result. */
const SHORTEST_WAIT = 5000;

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

/** Why there is no result, where the server knows it. */
export const troubleOf = (error: unknown) =>
  error instanceof RequestError
    ? (error.data as { trouble?: AnalysisTrouble } | undefined)?.trouble
    : undefined;

const KEY_TROUBLES: unknown[] = ['keyMissing', 'keyRefused'] satisfies AnalysisTrouble[];

/** An analysis, which is asked for once at each visit to its screen. */
export const useAnalysis = <Result>(path: string) =>
  useQuery({
    queryKey: [path],
    queryFn: async () => {
      const wait = pause(SHORTEST_WAIT);
      try {
        const { data } = await request<Result>(path, { asksOutside: true });
        await wait;
        return data;
      } catch (error) {
        if (!KEY_TROUBLES.includes(troubleOf(error))) await wait;
        throw error;
      }
    },
    // Each answer of the language model costs money.
    staleTime: 'static',
    refetchInterval: false,
    gcTime: 0,
  });
