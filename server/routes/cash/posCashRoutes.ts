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

const authorize = (...right: Parameters<typeof can>) => [authenticate, can(...right)];

const canReadCash = authorize('posOperationalCycles', 'read');
const atTerminal = at(namedTerminal);
const atRequiredTerminal = at(requiredTerminal);

/** Routes for access rights at each terminal. Changing them requires the right to update terminals or cash cycles. */
const accessRoutes = (
  resource: 'posTerminals' | 'posOperationalCycles',
  controller: ReturnType<typeof terminalAccessController>,
) =>
  Router()
    .get('/access-grants', authorize(resource, 'update'), atRequiredTerminal, controller.listGrants)
    .put('/access-grants', authorize(resource, 'update'), atRequiredTerminal, controller.replaceGrants)
    .get('/access', authorize(resource, 'update'), atRequiredTerminal, controller.listStaff)
    .patch('/access', authorize(resource, 'update'), atRequiredTerminal, controller.changeStaff)
    .get('/access/current', authorize(resource, 'read'), atRequiredTerminal, short, controller.getCurrent);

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
  .post(
    '/',
    authorize('posTerminals', 'create'),
    at(namedLocation),
    PosCashController.createTerminalWithRegisters,
  )
  .get('/:id', authorize('posTerminals', 'read'), short, PosTerminalController.getById)
  .put(
    '/:id',
    authorize('posTerminals', 'update'),
    at(terminalOf(PosTerminal)),
    PosTerminalController.update,
  );

const sessions = Router()
  .get(
    '/open',
    authorize('posRegisterSessions', 'read'),
    atTerminal,
    urgent,
    PosCashController.getOpenSessions,
  )
  .post(
    '/open',
    authorize('posRegisterSessions', 'create'),
    at(namedTerminal, 'session.open'),
    PosCashController.openSession,
  )
  .post(
    '/:id/close',
    authorize('posRegisterSessions', 'update'),
    at(terminalOf(RegisterSession), 'session.close'),
    PosCashController.closeSession,
  )
  .get('/', authorize('posRegisterSessions', 'read'), PosCashController.listSessions)
  .get('/:id', authorize('posRegisterSessions', 'read'), PosCashController.getSessionSummary);

const accounts = Router()
  .get('/', authorize('posAccounts', 'read'), PosCashController.listAccounts)
  .post('/', authorize('posAccounts', 'create'), at(namedPlace), PosCashController.createAccount)
  .put('/:id', authorize('posAccounts', 'update'), at(placeOf(SaleAccount)), PosCashController.updateAccount);

const funds = Router()
  .get('/', canReadCash, atTerminal, OperationalCashController.listFunds)
  .post('/', authorize('posCashFunds', 'create'), OperationalCashController.createFund)
  .put('/:id', authorize('posCashFunds', 'update'), OperationalCashController.updateFund);

const categories = Router()
  .get('/', canReadCash, OperationalCashController.listMovementCategories)
  .post(
    '/',
    authorize('posCashMovementCategories', 'create'),
    OperationalCashController.createMovementCategory,
  )
  .put(
    '/:id',
    authorize('posCashMovementCategories', 'update'),
    OperationalCashController.updateMovementCategory,
  );

// Opening and closing cycles needs only the right to read here: `authorizeAt` checks the grants of the terminal, or
// else the roles.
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
  .get('/registers', authorize('posRegisters', 'read'), atTerminal, urgent, PosCashController.listRegisters)
  .use('/sessions', sessions)
  .use('/accounts', accounts)
  .use('/funds', funds)
  .use('/movement-categories', categories)
  .use('/operational-cycles', cycles)
  .get('/fund-movements', canReadCash, OperationalCashController.listFundMovements)
  .post('/fund-movements', canReadCash, atTerminal, OperationalCashController.createFundMovement)
  .get('/fund-balances', canReadCash, report, OperationalCashController.getFundBalances)
  .post('/sales', authorize('posOrders', 'create'), atTerminal, PosCashController.createSale)
  // Needs no further right: a user who has lost the right to sell can still check the result of the last sale. The path
  // says "sent-sales" because earlier client versions use it for sales only.
  .post('/sent-sales/:request_id', authenticate, PosCashController.findSentRequest)
  .post(
    '/sales/:id/settle',
    authorize('posOrders', 'update'),
    atTerminal,
    PosCashController.settlePendingSale,
  )
  .post('/clients/:id/settle', authorize('posOrders', 'update'), atTerminal, PosCashController.settleClient)
  .get(
    '/dashboard/payment-methods',
    authorize('dashboardPayments', 'read'),
    report,
    PosCashController.getPaymentMethodBreakdown,
  );
