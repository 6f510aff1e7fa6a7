import type { getSaleById } from '../../server/services/sales/saleReading.ts';
import type { Answer } from '../shell/records/served.ts';

/** A stored sale with all that belongs to it. */
export type PosSale = Answer<typeof getSaleById>;
export type SaleItem = PosSale['saleItems'][number];
