import { QueryClient } from '@tanstack/react-query';

// The server may be this very device, which needs no network: a request is sent in any case, and fails by itself.
const networkMode = 'always';

/** What was read from the server. It is emptied whenever the user goes. */
export const queryClient = new QueryClient({
  defaultOptions: {
    queries: { retry: false, refetchOnWindowFocus: false, networkMode },
    mutations: { networkMode },
  },
});
