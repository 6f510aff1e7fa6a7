import { roundMoney } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import { OperationalCycle } from '../../model/cash/operationalCycle.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { deletePayments, insertPayments, sumOf, validatePaymentMethods } from '../cash/salePayments.ts';
import { receiveInSession, withdrawFromSession } from '../cash/sessionPaymentService.ts';
import { getOpenSessionForTerminal } from '../terminals/openRegisters.ts';
import { REGISTER_CLOSED, requireNoRegister } from '../terminals/saleRegister.ts';
import { ensureTerminalAccess } from '../terminals/terminalAccessService.ts';
import { divideMoney, type Part } from './moneyDivision.ts';
import { findReceived, type ReceivedPayment } from './receivedPayments.ts';
import type { StoredSale } from './saleChanges.ts';
import { findWanted, type PaymentChange } from './wantedPayments.ts';

/** What came in for a sale. None of the registers that hold it can be closed until the change has ended. */
export async function lockReceived({ sale_id }: StoredSale): Promise<ReceivedPayment[]> {
  const holders = (await findReceived([sale_id])).flatMap(money => money.session_id ?? []);
  await RegisterSession.findAll({
    where: { session_id: holders },
    order: { session_id: 'asc' },
    lock: true,
  });
  return findReceived([sale_id]);
}

/** Lets the payments follow a change of their sale. Gives what the sale itself says of them, where that is new. */
export async function changePayments(change: PaymentChange): Promise<{ payment_method_id?: number | null }> {
  const { sale, received, currency } = change;
  const { sale_id, company_id } = sale;
  const wanted = findWanted(change);
  if (!wanted) return {};
  // The money of a cancelled sale was given back, so that all of it is paid anew.
  const held = sale.status === 'CANCELLED' ? [] : received;
  const kept = held.filter(money => money.is_final);
  const parts = divideMoney(held, wanted, currency).filter(({ from }) => !from?.is_final);
  await validatePaymentMethods(
    company_id,
    parts.filter(part => part.payment_method_id !== part.from?.payment_method_id),
  );
  await withdrawFromSession(received.filter(money => !kept.includes(money)));
  await deletePayments(
    sale_id,
    kept.map(money => money.sale_payment_id),
  );
  const placed = await findPlaces(parts, change, held);
  const byPlace = Map.groupBy(placed, ({ place }) => `${place.session_id} ${place.received_at}`);
  for (const together of byPlace.values()) await store(sale_id, together);
  return { payment_method_id: [...kept, ...wanted][0]?.payment_method_id ?? null };
}

/** Where money lies, and when it came in; now, unless it says so. */
interface Place {
  session_id: number | null;
  received_at?: string;
}

type PlacedPart = Part & { place: Place };

/** Received money stays where it lies. What comes on top joins its payment there, or else lies in the open register. */
async function findPlaces(
  parts: readonly Part[],
  change: PaymentChange,
  held: readonly ReceivedPayment[],
): Promise<PlacedPart[]> {
  const register = parts.every(part => part.from) ? undefined : await findRegister(change, held);
  const isAtHand = ({ session_id, received_at }: ReceivedPayment) =>
    register && session_id === register.session_id && received_at > register.since;
  return parts.map(part => {
    const payment = parts.find(({ row, from }) => row === part.row && from && isAtHand(from));
    return { ...part, place: part.from ?? payment?.from ?? { session_id: register?.session_id ?? null } };
  });
}

/** Stores parts that lie in one place. Those of one wanted payment are one payment again. */
async function store(saleId: number, parts: readonly PlacedPart[]) {
  const { session_id = null, received_at } = parts[0]?.place ?? {};
  const payments = [...Map.groupBy(parts, part => part.row).values()].map(row => ({
    payment_method_id: row[0]?.payment_method_id as number,
    amount: roundMoney(sumOf(row)),
    notes: row[0]?.from?.notes ?? null,
  }));
  const linked = session_id ? await receiveInSession(session_id, payments) : payments;
  await insertPayments(
    saleId,
    linked.map(payment => ({ ...payment, received_at })),
  );
}

/**
 * What comes on top is paid now, at the terminal of the sale. One without a terminal has no register of its own. Money
 * that came in before `since` belongs to a cycle that is over.
 */
async function findRegister({ next, editor }: PaymentChange, held: readonly ReceivedPayment[]) {
  const { terminal_id } = next;
  const { company_id } = editor;
  if (!terminal_id) {
    const session_id = held.findLast(money => !money.is_counted)?.session_id ?? null;
    if (!session_id) await requireNoRegister(next, editor);
    return { session_id, since: '' };
  }
  await ensureTerminalAccess(editor, terminal_id);
  const session = await getOpenSessionForTerminal(terminal_id, company_id, { lock: true });
  if (!session) throw new HttpError(400, REGISTER_CLOSED);
  const lastCycle = await OperationalCycle.findOne({
    where: { company_id, terminal_id, status: 'CLOSED' },
    order: { closed_at: 'desc' },
  });
  return { session_id: session.session_id, since: lastCycle?.closed_at ?? '' };
}
