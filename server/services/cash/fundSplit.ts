import { roundMoney, splitAmount, toCents } from '../../../shared/amounts.ts';
import { difference, roundToCurrency } from '../../../shared/money.ts';
import { currencyOf } from '../access/companyService.ts';
import { sumOf } from './salePayments.ts';

/** A payment with the cost and total of its sale. */
export interface CyclePayment {
  sale_id: number;
  total_amount: number;
  cost: number;
  sale_payment_id: number;
  payment_method_id: number;
  amount: number;
  /** Currency of the company. */
  currency: string | null;
}

/** Amounts that a sale adds to each fund. A sale below cost makes the profit negative. */
export interface FundSplit {
  inventory: number;
  profit: number;
}

export const EMPTY_SPLIT: FundSplit = { inventory: 0, profit: 0 };

/** The inventory fund gets the cost of the goods, in proportion to the paid part of the sale; the rest is profit. */
export function splitBetweenFunds(receipts: readonly CyclePayment[]): FundSplit {
  const [sale] = receipts;
  const paid = roundMoney(sumOf(receipts));
  if (!sale || paid <= 0) return EMPTY_SPLIT;
  const currency = currencyOf(sale);
  const isPaid = difference(paid, sale.total_amount, currency) >= 0;
  // In proportion to what the client owes, so that the shares of several cycles add up to the cost.
  const paidShare = isPaid ? 1 : paid / roundToCurrency(sale.total_amount, currency);
  const inventory = roundMoney(roundMoney(sale.cost) * paidShare);
  return { inventory, profit: roundMoney(paid - inventory) };
}

export const isSameSplit = (left: FundSplit, right: FundSplit) =>
  toCents(left.inventory) === toCents(right.inventory) && toCents(left.profit) === toCents(right.profit);

export interface BookingTarget {
  fund_id: number;
  category_id: number;
}

/** Fund movements for a sale: one per payment in each fund, in proportion to the payments. */
export function fundMovementsOf(
  receipts: readonly CyclePayment[],
  split: FundSplit,
  books: Record<keyof FundSplit, BookingTarget>,
) {
  const weights = receipts.map(receipt => receipt.amount);
  const book = (fund: keyof FundSplit, purpose: string) => {
    const parts = splitAmount(Math.abs(split[fund]), weights, Math.round);
    return receipts.map((receipt, index) => ({
      ...books[fund],
      source_sale_id: receipt.sale_id,
      source_payment_id: receipt.sale_payment_id,
      payment_method_id: receipt.payment_method_id,
      movement_type: split[fund] < 0 ? 'OUT' : 'IN',
      amount: parts[index] ?? 0,
      description: `Venta #${receipt.sale_id} - ${purpose}`,
    }));
  };
  return [
    ...book('inventory', 'dinero para recompra de inventario'),
    ...book('profit', split.profit < 0 ? 'pérdida contra utilidad' : 'utilidad real'),
  ].filter(movement => movement.amount > 0);
}
