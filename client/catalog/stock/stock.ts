import type { getAvailableTotals } from '../../../server/services/catalog/reservedQuantityService.ts';
import type { Answer } from '../../shell/records/served.ts';
import { useReading } from '../../shell/records/useReading.ts';

export const STOCK = '/reserved-quantities';

export type AvailableStock = Answer<typeof getAvailableTotals>;

/** The available quantity of each product over all locations. */
export const useAvailableStock = () => useReading<AvailableStock>(`${STOCK}/available`);
