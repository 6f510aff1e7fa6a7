import type { PaymentMethod as MethodModel } from '../../server/model/sales/paymentMethod.ts';
import type { getTerminal } from '../../server/services/terminals/posTerminalService.ts';
import type { Answer, Row } from '../shell/records/served.ts';

export type PaymentMethod = Row<typeof MethodModel> & { company?: { name: string } | null };
export type PaymentMethodType = PaymentMethod['type'];

export type Terminal = Answer<typeof getTerminal>;
/** A drawer of a terminal, with the ways of paying that it takes. */
export type Register = Terminal['registers'][number];
