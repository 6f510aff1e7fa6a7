import { useQuery } from '@tanstack/react-query';
import { useChoices } from '../../shell/records/choices.ts';
import { together } from '../../shell/records/lists.ts';
import { request } from '../../shell/session/api.ts';
import type { PaymentMethod } from '../records.ts';
import type { Fund, MovementCategory } from './records.ts';

/** What a movement at a terminal can be chosen from. */
export function useFundMovementLists(terminalId: number) {
  const funds = useQuery({
    queryKey: ['/pos-cash/funds', terminalId],
    queryFn: async () => (await request<Fund[]>(`/pos-cash/funds?terminal_id=${terminalId}`)).data,
  });
  const categories = useQuery({
    queryKey: ['/pos-cash/movement-categories'],
    queryFn: async () => (await request<MovementCategory[]>('/pos-cash/movement-categories')).data,
  });
  const methods = useChoices<PaymentMethod>('/payment-methods');
  return {
    reading: together(funds, categories, methods),
    lists: { funds: funds.data ?? [], categories: categories.data ?? [], methods: methods.data ?? [] },
  };
}
