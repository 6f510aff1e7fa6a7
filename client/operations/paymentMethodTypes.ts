/*
 * Lists the payment method types and builds the text key of each, so 'GPAY' reads
 * paymentMethods.types.gpay.
 */
import type { Translate } from '../shell/texts/translator.ts';
import type { PaymentMethodType } from './terminalTypes.ts';

export const PAYMENT_METHOD_TYPES: readonly PaymentMethodType[] = ['CASH', 'CARD', 'UPI', 'GPAY', 'OTHER'];

export const paymentMethodTypeLabel = (t: Translate, type: PaymentMethodType) =>
  t(`paymentMethods.types.${type.toLowerCase() as Lowercase<PaymentMethodType>}`);
