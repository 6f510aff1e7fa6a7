import type { getQuotation, listQuotations } from '../../../server/services/sales/quotationReading.ts';
import type { Answer } from '../../shell/records/apiTypes.ts';

/** Quotation in the list. `Quotation` also has the fields that the form needs. */
export type ListedQuotation = Answer<typeof listQuotations>['data'][number];
export type Quotation = Answer<typeof getQuotation>;
