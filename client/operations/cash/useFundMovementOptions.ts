/*
 * Gathers the options of the movement form from three queries. The form shows its fields only once
 * the combined `reading` has data.
 */
import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import type { PaymentMethod } from '../terminalTypes.ts';
import type { Fund, MovementCategory } from './fundTypes.ts';

const CATEGORIES = '/pos-cash/movement-categories';

/** Funds, categories and payment methods for a fund movement at a terminal. */
export function useFundMovementOptions(terminalId: number) {
  // Only the funds are asked for per terminal; the categories and methods are the same request for
  // each terminal.
  const funds = useApiQuery<Fund[]>(`/pos-cash/funds?terminal_id=${terminalId}`);
  const categories = useApiQuery<MovementCategory[]>(CATEGORIES);
  const methods = useChoices<PaymentMethod>('/payment-methods');
  // The empty fallbacks let the form resolve its choices on the first render, before anything has
  // arrived.
  return {
    reading: combineQueries(funds, categories, methods),
    lists: { funds: funds.data ?? [], categories: categories.data ?? [], methods: methods.data ?? [] },
  };
}
