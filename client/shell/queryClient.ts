import { QueryClient } from '@tanstack/react-query';

/** What was read from the server. It is emptied whenever the user goes. */
export const queryClient = new QueryClient({
  defaultOptions: { queries: { retry: false, refetchOnWindowFocus: false } },
});
