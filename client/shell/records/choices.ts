import { useQuery } from '@tanstack/react-query';
import { request } from '../session/api.ts';

/** Where the records are that a field offers. */
const ADDRESSES = {
  '/categories': '/categories/dropdown',
  '/locations': '/locations/dropdown/all',
  '/measurement-units': '/measurement-units',
  '/products': '/products/dropdown/all',
};

/** All records of a kind, to choose one from. Whoever stores another one has them read again. */
export const useChoices = <Row>(path: keyof typeof ADDRESSES) =>
  useQuery({
    queryKey: [path, 'dropdown'],
    queryFn: async () => (await request<Row[]>(ADDRESSES[path])).data,
  });
