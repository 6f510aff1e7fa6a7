import type { getAvailableTotals } from '../../../server/services/catalog/reservedQuantityService.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';

export const STOCK_PATH = '/reserved-quantities';

export type AvailableStock = ResponseData<typeof getAvailableTotals>;

/** The available quantity of each product over all locations. */
export const useAvailableStock = () => useApiQuery<AvailableStock>(`${STOCK_PATH}/available`);
