import { Router } from 'express';
import { OperationalCashController } from '../../controllers/cash/operationalCashController.ts';
import { PosCashController } from '../../controllers/cash/posCashController.ts';
import { terminalAccessController } from '../../controllers/cash/terminalAccessController.ts';
import { PosTerminalController } from '../../controllers/sales/posTerminalController.ts';
import { reportAside, short, urgent, whole } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

const may = (...right: Parameters<typeof can>) => [authenticate, can(...right)];

const canReadCash = may('posOperationalCycles', 'read');

/** Whoever may change the terminals, or their cash, says who does what at each of them. */
const accessRoutes = (
  resource: 'posTerminals' | 'posOperationalCycles',
  controller: ReturnType<typeof terminalAccessController>,
) =>
  Router()
    .get('/access-grants', may(resource, 'update'), controller.listGrants)
    .put('/access-grants', may(resource, 'update'), controller.replaceGrants)
    .get('/access', may(resource, 'update'), controller.listStaff)
    .patch('/access', may(resource, 'update'), controller.changeStaff)
    .get('/access/current', may(resource, 'read'), short, controller.getCurrent);

const terminalAccess = terminalAccessController('posTerminal', {
  log: 'PosTerminal',
  current: 'permisos de terminal',
  chosen: 'permisos específicos de terminal',
});

const cashAccess = terminalAccessController('operationalCashTerminal', {
  log: 'OperationalCash',
  current: 'permisos efectivos',
  chosen: 'permisos específicos',
});

const terminals = accessRoutes('posTerminals', terminalAccess)
  .post('/', may('posTerminals', 'create'), PosCashController.createTerminalWithRegisters)
  .get('/:id', may('posTerminals', 'read'), short, PosTerminalController.getById)
  .put('/:id', may('posTerminals', 'update'), PosTerminalController.update);

const sessions = Router()
  .get('/open', may('posRegisterSessions', 'read'), urgent, PosCashController.getOpenSessions)
  .post('/open', may('posRegisterSessions', 'create'), PosCashController.openSession)
  .post('/:id/close', may('posRegisterSessions', 'update'), PosCashController.closeSession)
  .get('/', may('posRegisterSessions', 'read'), PosCashController.listSessions)
  .get('/:id', may('posRegisterSessions', 'read'), PosCashController.getSessionSummary);

const accounts = Router()
  .get('/', may('posAccounts', 'read'), PosCashController.listAccounts)
  .post('/', may('posAccounts', 'create'), PosCashController.createAccount)
  .put('/:id', may('posAccounts', 'update'), PosCashController.updateAccount);

const funds = Router()
  .get('/', canReadCash, OperationalCashController.listFunds)
  .post('/', may('posCashFunds', 'create'), OperationalCashController.createFund)
  .put('/:id', may('posCashFunds', 'update'), OperationalCashController.updateFund);

const categories = Router()
  .get('/', canReadCash, OperationalCashController.listMovementCategories)
  .post('/', may('posCashMovementCategories', 'create'), OperationalCashController.createMovementCategory)
  .put('/:id', may('posCashMovementCategories', 'update'), OperationalCashController.updateMovementCategory);

// Whether a user may open or close a cycle depends on the terminal too, so the handlers look closer.
const cycles = accessRoutes('posOperationalCycles', cashAccess)
  .get('/terminals', canReadCash, OperationalCashController.listTerminalsWithCycle)
  .get('/open', canReadCash, OperationalCashController.getOpenOperationalCycle)
  .post('/open', canReadCash, OperationalCashController.openOperationalCycle)
  .post('/:id/close', canReadCash, whole, OperationalCashController.closeOperationalCycle);

export const posCashRoutes = Router()
  .use('/terminals', terminals)
  .get('/registers', may('posRegisters', 'read'), urgent, PosCashController.listRegisters)
  .use('/sessions', sessions)
  .use('/accounts', accounts)
  .use('/funds', funds)
  .use('/movement-categories', categories)
  .use('/operational-cycles', cycles)
  .get('/fund-movements', canReadCash, OperationalCashController.listFundMovements)
  .post('/fund-movements', canReadCash, OperationalCashController.createFundMovement)
  .get('/fund-balances', canReadCash, reportAside, OperationalCashController.getFundBalances)
  .post('/sales', may('posOrders', 'create'), PosCashController.createSale)
  // Whoever has lost the right to sell must still learn what became of the last sale. Tills of earlier versions ask for
  // their sales alone, and under this address.
  .post('/sent-sales/:request_id', authenticate, PosCashController.findSentRequest)
  .post('/sales/:id/settle', may('posOrders', 'update'), PosCashController.settlePendingSale)
  .post('/clients/:id/settle', may('posOrders', 'update'), PosCashController.settleClient)
  .get(
    '/dashboard/payment-methods',
    may('dashboardPayments', 'read'),
    reportAside,
    PosCashController.getPaymentMethodBreakdown,
  );
