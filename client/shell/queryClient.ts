import { type Query, QueryCache, QueryClient } from '@tanstack/react-query';

// The server may run on this device, which needs no network: requests are sent even when the browser is offline.
const networkMode = 'always';

/** Time before a query that got no response is repeated; it grows with each failure. */
const MIN_RETRY_MS = 3000;
const MAX_RETRY_MS = 60_000;

/** Data that was read while the device's clock was ahead would count as fresh until that time. */
const refetchIfStale = ({ state }: Query) => (state.dataUpdatedAt > Date.now() ? 'always' : true);

/**
 * Cache of server responses. Visible queries are read again after every change, when the window gets the focus, and
 * when the network is back. The cache is cleared when the user signs out.
 */
export const queryClient = new QueryClient({
  // Resets the number of failures, from which `refetchInterval` calculates the next pause.
  queryCache: new QueryCache({ onSuccess: (_, query) => query.setState({ errorUpdateCount: 0 }) }),
  defaultOptions: {
    queries: {
      networkMode,
      retry: false,
      refetchOnMount: refetchIfStale,
      refetchOnWindowFocus: refetchIfStale,
      refetchOnReconnect: refetchIfStale,
      refetchInterval: ({ state: { error, errorUpdateCount } }) => {
        const hasAnswer = !error || (error as { status?: number }).status !== undefined;
        return hasAnswer ? false : Math.min(MAX_RETRY_MS, MIN_RETRY_MS * 1.5 ** errorUpdateCount);
      },
    },
    mutations: { networkMode },
  },
});

/** Reads visible queries again now, and all others when they are next shown. */
export async function invalidateQueries(): Promise<void> {
  // TanStack Query does not repeat a first reading that is still on its way, although it may lack the latest change.
  const unfinished = queryClient
    .getQueryCache()
    .findAll({ fetchStatus: 'fetching', predicate: ({ state }) => state.data === undefined });
  await queryClient.invalidateQueries();
  if (unfinished.length > 0)
    await queryClient.invalidateQueries({ predicate: query => unfinished.includes(query) });
}
