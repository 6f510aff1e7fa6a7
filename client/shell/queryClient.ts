import { type Query, QueryCache, QueryClient } from '@tanstack/react-query';

// The server may be this very device, which needs no network: a request is sent in any case, and fails by itself.
const networkMode = 'always';

/** How long to wait before something is read anew that got no answer, in milliseconds: longer each time. */
const SHORTEST_PAUSE = 3000;
const LONGEST_PAUSE = 60_000;

/** What was read while the clock of the device was ahead would count as new until that time comes. */
const whenOld = ({ state }: Query) => (state.dataUpdatedAt > Date.now() ? 'always' : true);

/**
 * What was read from the server. Whatever is in sight is read again after every change, when somebody comes back to the
 * window, and when the network does. It is emptied whenever the user goes.
 */
export const queryClient = new QueryClient({
  // Failures count since something was read last.
  queryCache: new QueryCache({ onSuccess: (_, query) => query.setState({ errorUpdateCount: 0 }) }),
  defaultOptions: {
    queries: {
      networkMode,
      retry: false,
      refetchOnMount: whenOld,
      refetchOnWindowFocus: whenOld,
      refetchOnReconnect: whenOld,
      refetchInterval: ({ state: { error, errorUpdateCount } }) => {
        const wasRefused = !error || (error as { status?: number }).status !== undefined;
        return wasRefused ? false : Math.min(LONGEST_PAUSE, SHORTEST_PAUSE * 1.5 ** errorUpdateCount);
      },
    },
    mutations: { networkMode },
  },
});

/** What is not in sight is read again when somebody comes back to it. */
export const readAgain = () => queryClient.invalidateQueries();
