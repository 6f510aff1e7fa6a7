import type { getQuotation, listQuotations } from '../../../server/services/sales/quotationReading.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';

/** Quotation in the list. `Quotation` also has the fields that the form needs. */
export type ListedQuotation = ResponseData<typeof listQuotations>['data'][number];
export type Quotation = ResponseData<typeof getQuotation>;
