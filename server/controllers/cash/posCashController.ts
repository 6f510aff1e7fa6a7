import { ensureScopedCashQuery } from '../../services/cash/operationalCashAccessService.ts';
import { getPaymentMethodBreakdown } from '../../services/cash/paymentBreakdown.ts';
import {
  closeSession,
  getRegistersByTerminal,
  listSessions,
  openSession,
} from '../../services/cash/registerSessionService.ts';
import { getSessionSummary } from '../../services/cash/sessionSummary.ts';
import { findLostAnswer } from '../../services/requestOnceService.ts';
import { createCashSale } from '../../services/sales/cashSaleService.ts';
import {
  refuseCoveredSale,
  settleClient,
  settlePendingSale,
} from '../../services/sales/creditSettlementService.ts';
import { createAccount, listAccounts, updateAccount } from '../../services/sales/saleAccountService.ts';
import { getOpenSessionForTerminal } from '../../services/terminals/openRegisters.ts';
import { createTerminalWithRegisters } from '../../services/terminals/posTerminalService.ts';
import { handler, plainHandler, preparedHandler, requireCompany, sellerOf } from '../answer.ts';
import { notPossible } from './notPossible.ts';

/** Missing records that a sale refers to are invalid input, hence 400 instead of 404. */
const NOT_FOUND_STATUSES = {
  'Product not found': 400,
  'Presentation not found': 400,
  'Payment method not found': 400,
};

export const PosCashController = {
  createTerminalWithRegisters: handler(
    notPossible('createTerminalWithRegisters', 'crear la terminal con sus cajas'),
    async request => ({
      status: 201,
      message: 'Terminal creada y cajas generadas correctamente',
      data: await createTerminalWithRegisters(request.body, requireCompany(request)),
    }),
  ),

  listRegisters: handler(notPossible('listRegisters', 'consultar las cajas'), async request => ({
    message: 'Cajas consultadas correctamente',
    data: await getRegistersByTerminal(request.query.terminal_id, requireCompany(request)),
  })),

  getOpenSessions: handler(notPossible('getOpenSessions', 'consultar sesiones abiertas'), async request => {
    const { terminal_id } = request.query;
    const user = sellerOf(request);
    const message = 'Sesiones abiertas consultadas correctamente';
    if (terminal_id) {
      return { message, data: (await getOpenSessionForTerminal(terminal_id, user.company_id)) ?? null };
    }
    await ensureScopedCashQuery(user, request.query);
    return { message, ...(await listSessions({ ...request.query, status: 'OPEN' }, user)) };
  }),

  openSession: handler(notPossible('openSession', 'abrir la caja'), async request => ({
    status: 201,
    message: 'Caja abierta correctamente',
    data: await openSession(request.body, sellerOf(request)),
  })),

  closeSession: handler(notPossible('closeSession', 'cerrar la caja'), async request => ({
    message: 'Caja cerrada correctamente',
    data: await closeSession(request.params.id, request.body, sellerOf(request)),
  })),

  listSessions: handler(notPossible('listSessions', 'consultar sesiones'), async request => ({
    message: 'Sesiones consultadas correctamente',
    ...(await listSessions(request.query, sellerOf(request))),
  })),

  getSessionSummary: handler(
    notPossible('getSessionSummary', 'consultar el resumen de caja'),
    async request => ({
      message: 'Resumen de caja consultado correctamente',
      data: await getSessionSummary(request.params.id, sellerOf(request)),
    }),
  ),

  listAccounts: handler(notPossible('listAccounts', 'consultar cuentas'), async request => ({
    message: 'Cuentas consultadas correctamente',
    ...(await listAccounts(requireCompany(request), request.query)),
  })),

  createAccount: handler(notPossible('createAccount', 'crear la cuenta'), async request => ({
    status: 201,
    message: 'Cuenta creada correctamente',
    data: await createAccount(request.body, sellerOf(request)),
  })),

  updateAccount: handler(notPossible('updateAccount', 'actualizar la cuenta'), async request => ({
    message: 'Cuenta actualizada correctamente',
    data: await updateAccount(request.params.id, request.body, sellerOf(request)),
  })),

  createSale: handler(notPossible('createSale', 'registrar la venta', NOT_FOUND_STATUSES), async request => {
    const data = await createCashSale(request.body, sellerOf(request));
    const message =
      data.sale.payment_status === 'PENDING'
        ? 'Cuenta/venta guardada como pendiente'
        : 'Venta registrada y aplicada a caja correctamente';
    return { status: 201, message, data };
  }),

  findSentRequest: plainHandler(notPossible('findSentRequest', 'consultar el envío'), async request => ({
    message: 'Envío consultado correctamente',
    data: await findLostAnswer(requireCompany(request), String(request.params.request_id)),
  })),

  settlePendingSale: preparedHandler(
    notPossible('settlePendingSale', 'liquidar la cuenta', NOT_FOUND_STATUSES),
    request => refuseCoveredSale(request.params.id, requireCompany(request)),
    async request => {
      const data = await settlePendingSale(request.params.id, request.body, sellerOf(request));
      const message = data.settled ? 'Cuenta liquidada correctamente' : 'Abono registrado correctamente';
      return { message, data };
    },
  ),

  settleClient: handler(
    notPossible('settleClient', 'registrar el abono', NOT_FOUND_STATUSES),
    async request => ({
      message: 'Abono registrado correctamente',
      data: await settleClient(request.params.id, request.body, sellerOf(request)),
    }),
  ),

  getPaymentMethodBreakdown: handler(
    notPossible('getPaymentMethodBreakdown', 'consultar el dashboard por método de pago'),
    async request => ({
      message: 'Ventas por método de pago consultadas correctamente',
      data: await getPaymentMethodBreakdown(request.query, sellerOf(request)),
    }),
  ),
};
