import type { getSaleById } from '../../server/services/sales/saleReading.ts';
import type { ResponseData } from '../shell/records/apiTypes.ts';

/** A saved sale with its items, payments, client, cashier and terminal. */
export type PosSale = ResponseData<typeof getSaleById>;
export type SaleItem = PosSale['saleItems'][number];
