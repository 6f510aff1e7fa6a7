/*
 * Derives the client's types of payment methods, terminals and registers from the server's model
 * and service, so a change there shows up here when types are checked.
 */
import type { PaymentMethod as MethodModel } from '../../server/model/sales/paymentMethod.ts';
import type { getTerminal } from '../../server/services/terminals/posTerminalService.ts';
import type { ResponseData, Row } from '../shell/records/apiTypes.ts';

export type PaymentMethod = Row<typeof MethodModel> & { company?: { name: string } | null };
export type PaymentMethodType = PaymentMethod['type'];

export type Terminal = ResponseData<typeof getTerminal>;
/** Cash drawer of a terminal, with its payment methods. */
export type Register = Terminal['registers'][number];
