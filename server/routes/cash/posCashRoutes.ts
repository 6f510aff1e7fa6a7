/*
 * Connects the cash paths of the point of sale to their controllers: terminals, register sessions,
 * accounts, funds, operational cycles and sales. A request passes sign-in and a role right first,
 * then on many routes a check at the terminal or location concerned, and then the controller.
 * Smaller routers are built per subject and mounted at the end under their prefixes. The routes
 * for access rights are built twice by the same function, once for terminals and once for cash
 * cycles.
 */
import { Router } from 'express';
import { OperationalCashController } from '../../controllers/cash/operationalCashController.ts';
import { PosCashController } from '../../controllers/cash/posCashController.ts';
import { terminalAccessController } from '../../controllers/cash/terminalAccessController.ts';
import { PosTerminalController } from '../../controllers/sales/posTerminalController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import {
  authorizeAt,
  namedLocation,
  namedPlace,
  namedTerminal,
  placeOf,
  requiredTerminal,
  terminalOf,
} from '../../middleware/authorizeAt.ts';
import { can } from '../../middleware/can.ts';
import { reportRead, shortRead, urgentRead } from '../../middleware/readPriority.ts';
import { OperationalCycle } from '../../model/cash/operationalCycle.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { SaleAccount } from '../../model/cash/saleAccount.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';

/**
 * Combines sign-in and permission check in the order they must run. Express accepts arrays of
 * handlers, so the result can be passed to a route as it is. No router here calls
 * `use(authenticate)`, so a new route needs this, or `authenticate` itself.
 */
const authorize = (...right: Parameters<typeof can>) => [authenticate, can(...right)];

/**
 * Shared by the routes for funds, categories, cycles, fund movements and balances. It runs before
 * the terminal is checked, so a user without this right cannot open a cycle, whatever the grants
 * of the terminal say.
 */
const canReadCash = authorize('posOperationalCycles', 'read');
/**
 * Checks the terminal without naming an action. Routes that open or close a session or cycle pass
 * one as well, such as `session.open`.
 */
const atTerminal = authorizeAt(namedTerminal);
const atRequiredTerminal = authorizeAt(requiredTerminal);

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
    .get(
      '/access/current',
      authorize(resource, 'read'),
      atRequiredTerminal,
      shortRead,
      controller.getCurrent,
    );

/**
 * Serves the access routes below `/terminals`. It comes from the same factory as `cashAccess`, so
 * a change to the factory affects both.
 */
const terminalAccess = terminalAccessController('posTerminal', {
  log: 'PosTerminal',
  current: 'permisos de terminal',
  chosen: 'permisos específicos de terminal',
});

/**
 * Serves the access routes below `/operational-cycles`.
 */
const cashAccess = terminalAccessController('operationalCashTerminal', {
  log: 'OperationalCash',
  current: 'permisos efectivos',
  chosen: 'permisos específicos',
});

/**
 * `accessRoutes` adds its fixed paths first. Otherwise `/:id` would take them: GET `/access` would
 * reach `getById` with the id "access", and PUT `/access-grants` would reach `update`. A new
 * terminal has no id yet, so its creation is checked at the location that the request names, and
 * an update at the terminal itself.
 */
const terminals = accessRoutes('posTerminals', terminalAccess)
  .post(
    '/',
    authorize('posTerminals', 'create'),
    authorizeAt(namedLocation),
    PosCashController.createTerminalWithRegisters,
  )
  .get('/:id', authorize('posTerminals', 'read'), shortRead, PosTerminalController.getById)
  .put(
    '/:id',
    authorize('posTerminals', 'update'),
    authorizeAt(terminalOf(PosTerminal)),
    PosTerminalController.update,
  );

/**
 * `/open` must stay above `/:id`, or a GET for it would look for a session with the id "open". To
 * open a session, the request names the terminal. To close one, the path gives only the session's
 * id, so the terminal is found through `RegisterSession`.
 */
const sessions = Router()
  .get(
    '/open',
    authorize('posRegisterSessions', 'read'),
    atTerminal,
    urgentRead,
    PosCashController.getOpenSessions,
  )
  .post(
    '/open',
    authorize('posRegisterSessions', 'create'),
    authorizeAt(namedTerminal, 'session.open'),
    PosCashController.openSession,
  )
  .post(
    '/:id/close',
    authorize('posRegisterSessions', 'update'),
    authorizeAt(terminalOf(RegisterSession), 'session.close'),
    PosCashController.closeSession,
  )
  .get('/', authorize('posRegisterSessions', 'read'), PosCashController.listSessions)
  .get('/:id', authorize('posRegisterSessions', 'read'), PosCashController.getSessionSummary);

/**
 * A new account is checked at the place that the request names. For an existing one the path gives
 * only an id, so the place is found through `SaleAccount`.
 */
const accounts = Router()
  .get('/', authorize('posAccounts', 'read'), PosCashController.listAccounts)
  .post('/', authorize('posAccounts', 'create'), authorizeAt(namedPlace), PosCashController.createAccount)
  .put(
    '/:id',
    authorize('posAccounts', 'update'),
    authorizeAt(placeOf(SaleAccount)),
    PosCashController.updateAccount,
  );

/**
 * Reading needs just the general cash right, while creating and updating have their own, so a role
 * can see funds without being able to change them.
 */
const funds = Router()
  .get('/', canReadCash, atTerminal, OperationalCashController.listFunds)
  .post('/', authorize('posCashFunds', 'create'), OperationalCashController.createFund)
  .put('/:id', authorize('posCashFunds', 'update'), OperationalCashController.updateFund);

/**
 * Categories are not tied to a terminal here: the role rights alone decide.
 */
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
    authorizeAt(namedTerminal, 'cycle.read'),
    OperationalCashController.getOpenOperationalCycle,
  )
  .post(
    '/open',
    canReadCash,
    authorizeAt(namedTerminal, 'cycle.create'),
    OperationalCashController.openOperationalCycle,
  )
  .post(
    '/:id/close',
    canReadCash,
    authorizeAt(terminalOf(OperationalCycle), 'cycle.update'),
    urgentRead,
    OperationalCashController.closeOperationalCycle,
  );

/**
 * Creating a sale and settling one are separate rights: a role that may only create orders cannot
 * settle a pending sale or a client's debts. Middleware runs from left to right, so the read
 * priority is set after the checks and just before the controller.
 */
export const posCashRoutes = Router()
  .use('/terminals', terminals)
  .get(
    '/registers',
    authorize('posRegisters', 'read'),
    atTerminal,
    urgentRead,
    PosCashController.listRegisters,
  )
  .use('/sessions', sessions)
  .use('/accounts', accounts)
  .use('/funds', funds)
  .use('/movement-categories', categories)
  .use('/operational-cycles', cycles)
  .get('/fund-movements', canReadCash, OperationalCashController.listFundMovements)
  .post('/fund-movements', canReadCash, atTerminal, OperationalCashController.createFundMovement)
  .get('/fund-balances', canReadCash, reportRead, OperationalCashController.getFundBalances)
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
    reportRead,
    PosCashController.getPaymentMethodBreakdown,
  );
