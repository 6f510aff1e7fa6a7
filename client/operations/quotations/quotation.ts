import type { getQuotation, listQuotations } from '../../../server/services/sales/quotationReading.ts';
import type { Answer } from '../../shell/records/served.ts';

/** An offer as the list has it, and with what its form needs to know besides. */
export type ListedQuotation = Answer<typeof listQuotations>['data'][number];
export type Quotation = Answer<typeof getQuotation>;
