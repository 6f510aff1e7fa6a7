import { expect, test } from 'vitest';
import { allocatePayments } from '../../server/services/sales/paymentChanges.ts';
import type { ReceivedPayment } from '../../server/services/sales/receivedPayments.ts';

/** Payments of one peso by two alternating methods, which count the reads of their method. */
function manyPayments(count: number, is_final: boolean) {
  let looks = 0;
  const payments = Array.from({ length: count }, (_, index) => ({
    get payment_method_id() {
      looks += 1;
      return 1 + (index % 2);
    },
    get amount() {
      looks += 1;
      return 1;
    },
    is_final,
  }));
  return { payments: payments as ReceivedPayment[], looksOf: () => looks };
}

test.each([true, false])(
  'the work to allocate payments grows only linearly with their number (final: %s)',
  isFinal => {
    const work = (count: number) => {
      const { payments, looksOf } = manyPayments(count, isFinal);
      const wanted = payments.map(({ payment_method_id, amount }) => ({ payment_method_id, amount }));
      const onTop = [...wanted, { payment_method_id: 2, amount: 5 }];
      expect(allocatePayments(payments, onTop, 'COP').flat()).toHaveLength(count + 1);
      return looksOf();
    };
    expect(work(20_000)).toBeLessThanOrEqual(101 * work(200));
  },
);
