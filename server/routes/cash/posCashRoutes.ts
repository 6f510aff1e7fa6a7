import { Router } from 'express';
import { OperationalCashController } from '../../controllers/cash/operationalCashController.ts';
import { PosCashController } from '../../controllers/cash/posCashController.ts';
import { terminalAccessController } from '../../controllers/cash/terminalAccessController.ts';
import { PosTerminalController } from '../../controllers/sales/posTerminalController.ts';
import { report, short, urgent } from '../../middleware/aside.ts';
import {
  at,
  namedLocation,
  namedPlace,
  namedTerminal,
  placeOf,
  requiredTerminal,
  terminalOf,
} from '../../middleware/at.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { OperationalCycle } from '../../model/cash/operationalCycle.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { SaleAccount } from '../../model/cash/saleAccount.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';

const may = (...right: Parameters<typeof can>) => [authenticate, can(...right)];

const canReadCash = may('posOperationalCycles', 'read');
const there = at(namedTerminal);
const chosen = at(requiredTerminal);

/** Whoever may change the terminals, or their cash, says who does what at each of them. */
const accessRoutes = (
  resource: 'posTerminals' | 'posOperationalCycles',
  controller: ReturnType<typeof terminalAccessController>,
) =>
  Router()
    .get('/access-grants', may(resource, 'update'), chosen, controller.listGrants)
    .put('/access-grants', may(resource, 'update'), chosen, controller.replaceGrants)
    .get('/access', may(resource, 'update'), chosen, controller.listStaff)
    .patch('/access', may(resource, 'update'), chosen, controller.changeStaff)
    .get('/access/current', may(resource, 'read'), chosen, short, controller.getCurrent);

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
  .post('/', may('posTerminals', 'create'), at(namedLocation), PosCashController.createTerminalWithRegisters)
  .get('/:id', may('posTerminals', 'read'), short, PosTerminalController.getById)
  .put('/:id', may('posTerminals', 'update'), at(terminalOf(PosTerminal)), PosTerminalController.update);

const sessions = Router()
  .get('/open', may('posRegisterSessions', 'read'), there, urgent, PosCashController.getOpenSessions)
  .post(
    '/open',
    may('posRegisterSessions', 'create'),
    at(namedTerminal, 'session.open'),
    PosCashController.openSession,
  )
  .post(
    '/:id/close',
    may('posRegisterSessions', 'update'),
    at(terminalOf(RegisterSession), 'session.close'),
    PosCashController.closeSession,
  )
  .get('/', may('posRegisterSessions', 'read'), PosCashController.listSessions)
  .get('/:id', may('posRegisterSessions', 'read'), PosCashController.getSessionSummary);

const accounts = Router()
  .get('/', may('posAccounts', 'read'), PosCashController.listAccounts)
  .post('/', may('posAccounts', 'create'), at(namedPlace), PosCashController.createAccount)
  .put('/:id', may('posAccounts', 'update'), at(placeOf(SaleAccount)), PosCashController.updateAccount);

const funds = Router()
  .get('/', canReadCash, there, OperationalCashController.listFunds)
  .post('/', may('posCashFunds', 'create'), OperationalCashController.createFund)
  .put('/:id', may('posCashFunds', 'update'), OperationalCashController.updateFund);

const categories = Router()
  .get('/', canReadCash, OperationalCashController.listMovementCategories)
  .post('/', may('posCashMovementCategories', 'create'), OperationalCashController.createMovementCategory)
  .put('/:id', may('posCashMovementCategories', 'update'), OperationalCashController.updateMovementCategory);

// Whether a user may open or close a cycle is chosen for each terminal, and only otherwise a matter of roles.
const cycles = accessRoutes('posOperationalCycles', cashAccess)
  .get('/terminals', canReadCash, OperationalCashController.listTerminalsWithCycle)
  .get(
    '/open',
    canReadCash,
    at(namedTerminal, 'cycle.read'),
    OperationalCashController.getOpenOperationalCycle,
  )
  .post(
    '/open',
    canReadCash,
    at(namedTerminal, 'cycle.create'),
    OperationalCashController.openOperationalCycle,
  )
  .post(
    '/:id/close',
    canReadCash,
    at(terminalOf(OperationalCycle), 'cycle.update'),
    urgent,
    OperationalCashController.closeOperationalCycle,
  );

export const posCashRoutes = Router()
  .use('/terminals', terminals)
  .get('/registers', may('posRegisters', 'read'), there, urgent, PosCashController.listRegisters)
  .use('/sessions', sessions)
  .use('/accounts', accounts)
  .use('/funds', funds)
  .use('/movement-categories', categories)
  .use('/operational-cycles', cycles)
  .get('/fund-movements', canReadCash, OperationalCashController.listFundMovements)
  .post('/fund-movements', canReadCash, there, OperationalCashController.createFundMovement)
  .get('/fund-balances', canReadCash, report, OperationalCashController.getFundBalances)
  .post('/sales', may('posOrders', 'create'), there, PosCashController.createSale)
  // Whoever has lost the right to sell must still learn what became of the last sale. Tills of earlier versions ask for
  // their sales alone, and under this address.
  .post('/sent-sales/:request_id', authenticate, PosCashController.findSentRequest)
  .post('/sales/:id/settle', may('posOrders', 'update'), there, PosCashController.settlePendingSale)
  .post('/clients/:id/settle', may('posOrders', 'update'), there, PosCashController.settleClient)
  .get(
    '/dashboard/payment-methods',
    may('dashboardPayments', 'read'),
    report,
    PosCashController.getPaymentMethodBreakdown,
  );
