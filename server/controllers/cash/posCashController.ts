/*
 * Answers the requests of the point of sale: terminals and their registers, register sessions,
 * accounts, sales, payments on debts and a breakdown by payment method. Each handler passes the
 * ids, query or body on to one service together with the company or the user, and adds a Spanish
 * message. The rules of cash and credit lie in those services; what is decided here is the status,
 * the wording and, for open sessions, which of two services to ask. Settling a pending sale is
 * first checked for a debt and then stored in a second step.
 */
import { ensureScopedCashQuery } from '../../services/cash/operationalCashAccessService.ts';
import { getPaymentMethodBreakdown } from '../../services/cash/paymentBreakdown.ts';
import {
  closeSession,
  getRegistersByTerminal,
  listSessions,
  openSession,
} from '../../services/cash/registerSessionService.ts';
import { getSessionSummary } from '../../services/cash/sessionSummary.ts';
import { findStoredAnswer } from '../../services/idempotentRequestService.ts';
import { createCashSale } from '../../services/sales/cashSaleService.ts';
import {
  refuseSaleWithoutDebt,
  settleClient,
  settlePendingSale,
} from '../../services/sales/creditSettlementService.ts';
import { createAccount, listAccounts, updateAccount } from '../../services/sales/saleAccountService.ts';
import { getOpenSessionForTerminal } from '../../services/terminals/openRegisters.ts';
import { createTerminalWithRegisters } from '../../services/terminals/posTerminalService.ts';
import {
  handler,
  nonTransactionalHandler,
  preparedHandler,
  requireCompany,
  requireCompanyUser,
} from '../handler.ts';
import { cashFailureTexts } from './cashFailureTexts.ts';

/** Missing records that a sale refers to are invalid input, hence 400 instead of 404. */
const NOT_FOUND_STATUSES = {
  'Product not found': 400,
  'Presentation not found': 400,
  'Payment method not found': 400,
};

/**
 * Results of listSessions and listAccounts are spread into the answer, so their keys stand beside
 * the message, while other results go under data. The three handlers that register sales or
 * payments on debts add NOT_FOUND_STATUSES; a new one that looks up products or payment methods
 * for a sale needs it as well.
 */
export const PosCashController = {
  createTerminalWithRegisters: handler(
    cashFailureTexts('createTerminalWithRegisters', 'crear la terminal con sus cajas'),
    async request => ({
      status: 201,
      message: 'Terminal creada y cajas generadas correctamente',
      data: await createTerminalWithRegisters(request.body, requireCompany(request)),
    }),
  ),

  listRegisters: handler(cashFailureTexts('listRegisters', 'consultar las cajas'), async request => ({
    message: 'Cajas consultadas correctamente',
    data: await getRegistersByTerminal(request.query.terminal_id, requireCompany(request)),
  })),

  getOpenSessions: handler(
    cashFailureTexts('getOpenSessions', 'consultar sesiones abiertas'),
    async request => {
      // This parameter decides the shape of the answer: with a terminal, data is one session or
      // null; without one, the answer is whatever listSessions returns. An empty terminal_id
      // counts as missing.
      const { terminal_id } = request.query;
      const user = requireCompanyUser(request);
      const message = 'Sesiones abiertas consultadas correctamente';
      if (terminal_id) {
        // JSON leaves out keys that are undefined. The null keeps data in the answer when no
        // session is open, so a client can tell "none" from a missing field.
        return { message, data: (await getOpenSessionForTerminal(terminal_id, user.company_id)) ?? null };
      }
      // Called only for its refusal, hence before the sessions are read; the result is not needed.
      await ensureScopedCashQuery(user, request.query);
      // The status stands after the spread and so wins over the query: even with ?status=CLOSED
      // the list is asked for with OPEN. The other filters of the query stay in force.
      return { message, ...(await listSessions({ ...request.query, status: 'OPEN' }, user)) };
    },
  ),

  openSession: handler(cashFailureTexts('openSession', 'abrir la caja'), async request => ({
    status: 201,
    message: 'Caja abierta correctamente',
    data: await openSession(request.body, requireCompanyUser(request)),
  })),

  closeSession: handler(cashFailureTexts('closeSession', 'cerrar la caja'), async request => ({
    message: 'Caja cerrada correctamente',
    data: await closeSession(request.params.id, request.body, requireCompanyUser(request)),
  })),

  listSessions: handler(cashFailureTexts('listSessions', 'consultar sesiones'), async request => ({
    message: 'Sesiones consultadas correctamente',
    ...(await listSessions(request.query, requireCompanyUser(request))),
  })),

  getSessionSummary: handler(
    cashFailureTexts('getSessionSummary', 'consultar el resumen de caja'),
    async request => ({
      message: 'Resumen de caja consultado correctamente',
      data: await getSessionSummary(request.params.id, requireCompanyUser(request)),
    }),
  ),

  listAccounts: handler(cashFailureTexts('listAccounts', 'consultar cuentas'), async request => ({
    message: 'Cuentas consultadas correctamente',
    ...(await listAccounts(requireCompany(request), request.query)),
  })),

  createAccount: handler(cashFailureTexts('createAccount', 'crear la cuenta'), async request => ({
    status: 201,
    message: 'Cuenta creada correctamente',
    data: await createAccount(request.body, requireCompanyUser(request)),
  })),

  updateAccount: handler(cashFailureTexts('updateAccount', 'actualizar la cuenta'), async request => ({
    message: 'Cuenta actualizada correctamente',
    data: await updateAccount(request.params.id, request.body, requireCompanyUser(request)),
  })),

  createSale: handler(
    cashFailureTexts('createSale', 'registrar la venta', NOT_FOUND_STATUSES),
    async request => {
      // Paid sales and those left pending take the same path. The service decides which it is, so
      // the message has to wait for its result.
      const data = await createCashSale(request.body, requireCompanyUser(request));
      // Judged by the sale that came back and not by the body. PENDING gives the text for a saved
      // account; whatever else the status is gives the text for a registered sale.
      const message =
        data.sale.payment_status === 'PENDING'
          ? 'Cuenta/venta guardada como pendiente'
          : 'Venta registrada y aplicada a caja correctamente';
      // The status is 201 in both cases, because a pending sale has been stored too.
      return { status: 201, message, data };
    },
  ),

  findSentRequest: nonTransactionalHandler(
    cashFailureTexts('findSentRequest', 'consultar el envío'),
    async request => ({
      message: 'Envío consultado correctamente',
      data: await findStoredAnswer(requireCompany(request), String(request.params.request_id)),
    }),
  ),

  settlePendingSale: preparedHandler(
    cashFailureTexts('settlePendingSale', 'liquidar la cuenta', NOT_FOUND_STATUSES),
    request => refuseSaleWithoutDebt(request.params.id, requireCompany(request)),
    async request => {
      // By now refuseSaleWithoutDebt has let the same id and company pass. Its result is not
      // handed over, so the settlement must rely on what it reads itself, not on that earlier
      // check: another payment may have come in between.
      const data = await settlePendingSale(request.params.id, request.body, requireCompanyUser(request));
      // The service reports whether this payment settled the account. If settled is false, the
      // payment is still stored, and the text is the one that settleClient uses for its payments.
      const message = data.settled ? 'Cuenta liquidada correctamente' : 'Abono registrado correctamente';
      return { message, data };
    },
  ),

  settleClient: handler(
    cashFailureTexts('settleClient', 'registrar el abono', NOT_FOUND_STATUSES),
    async request => ({
      message: 'Abono registrado correctamente',
      data: await settleClient(request.params.id, request.body, requireCompanyUser(request)),
    }),
  ),

  getPaymentMethodBreakdown: handler(
    cashFailureTexts('getPaymentMethodBreakdown', 'consultar el dashboard por método de pago'),
    async request => ({
      message: 'Ventas por método de pago consultadas correctamente',
      data: await getPaymentMethodBreakdown(request.query, requireCompanyUser(request)),
    }),
  ),
};
