/*
 * Loads the three lists that a fund movement needs and merges their states into one, so that a
 * caller can wait for all of them at once.
 */
import { useChoices } from '../../shell/records/choices.ts';
import { together } from '../../shell/records/lists.ts';
import { useReading } from '../../shell/records/useReading.ts';
import type { PaymentMethod } from '../terminals.ts';
import type { Fund, MovementCategory } from './funds.ts';

const CATEGORIES = '/pos-cash/movement-categories';

/** Funds, categories and payment methods for a fund movement at a terminal. */
export function useFundMovementLists(terminalId: number) {
  const funds = useReading<Fund[]>(`/pos-cash/funds?terminal_id=${terminalId}`);
  const categories = useReading<MovementCategory[]>(CATEGORIES);
  const methods = useChoices<PaymentMethod>('/payment-methods');
  // Missing data becomes an empty list, so callers have to look at `reading` to tell "not read
  // yet" from "none".
  return {
    reading: together(funds, categories, methods),
    lists: { funds: funds.data ?? [], categories: categories.data ?? [], methods: methods.data ?? [] },
  };
}
