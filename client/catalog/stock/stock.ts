import type { getAvailableTotals } from '../../../server/services/catalog/reservedQuantityService.ts';
import type { Answer } from '../../shell/records/served.ts';
import { useReading } from '../../shell/records/useReading.ts';

export const STOCK = '/reserved-quantities';

export type AvailableStock = Answer<typeof getAvailableTotals>;

/** What is left of each product at all locations together. */
export const useAvailableStock = () => useReading<AvailableStock>(`${STOCK}/available`);
