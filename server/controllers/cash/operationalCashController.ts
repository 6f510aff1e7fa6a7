/*
 * Answers the requests about cash funds, their movements and categories, and the administrative
 * cycles of terminals. The handlers take the user or the company from the request, let the access
 * service settle which terminal, cycle or funds are meant where that matters, and then call the
 * service that does the work. Movements and balances share readScope, which turns the query into a
 * company and a set of fund codes. Closing a cycle is the one change in two halves, with the slow
 * distribution of sales ahead of the transaction.
 */
import type { Request } from 'express';
import { getFundBalances, listFundMovements } from '../../services/cash/fundMovementReading.ts';
import { createFundMovement } from '../../services/cash/fundMovementService.ts';
import { createFund, listFunds, updateFund } from '../../services/cash/fundService.ts';
import {
  createMovementCategory,
  listMovementCategories,
  updateMovementCategory,
} from '../../services/cash/movementCategoryService.ts';
import {
  ensureCycleAccess,
  ensureScopedCashQuery,
  getVisibleFundCodes,
  listTerminalsWithCycle,
  sanitizeOperationalCycleForUser,
} from '../../services/cash/operationalCashAccessService.ts';
import {
  closeOperationalCycle,
  getOpenOperationalCycle,
  openOperationalCycle,
} from '../../services/cash/operationalCycleService.ts';
import { backfillOperationalSaleDistributionsForCycle } from '../../services/cash/saleDistributionService.ts';
import { readKey } from '../../utils/input.ts';
import { handler, preparedHandler, requireCompany, requireCompanyUser } from '../handler.ts';
import { cashFailureTexts } from './cashFailureTexts.ts';

/** The user's company, and the codes of the funds that the user may read at the terminal or cycle of the query. */
async function readScope(request: Request) {
  // Comes first because both access calls below need the user.
  const user = requireCompanyUser(request);
  // The terminal is taken from this result and not from the query, since a query may name a cycle
  // instead. The codes can only be found once it is known, so the two calls cannot run side by
  // side.
  const terminal = await ensureScopedCashQuery(user, request.query);
  return { companyId: user.company_id, codes: await getVisibleFundCodes(user, terminal) };
}

/**
 * Funds and categories are changed with the company alone, while cycles and movements are given
 * the whole user.
 */
export const OperationalCashController = {
  listFunds: handler(cashFailureTexts('listFunds', 'consultar fondos'), async request => {
    const user = requireCompanyUser(request);
    // Only a terminal can narrow this list, so it is read straight from the query, without the
    // detour over a cycle that readScope allows for.
    const codes = await getVisibleFundCodes(user, readKey(request.query.terminal_id));
    return { message: 'Fondos consultados correctamente', data: await listFunds(user.company_id, codes) };
  }),

  createFund: handler(cashFailureTexts('createFund', 'crear el fondo'), async request => ({
    status: 201,
    message: 'Fondo creado correctamente',
    data: await createFund(requireCompany(request), request.body),
  })),

  updateFund: handler(cashFailureTexts('updateFund', 'actualizar el fondo'), async request => ({
    message: 'Fondo actualizado correctamente',
    data: await updateFund(requireCompany(request), request.params.id, request.body),
  })),

  listMovementCategories: handler(
    cashFailureTexts('listMovementCategories', 'consultar categorías'),
    async request => ({
      message: 'Categorías consultadas correctamente',
      data: await listMovementCategories(requireCompany(request)),
    }),
  ),

  createMovementCategory: handler(
    cashFailureTexts('createMovementCategory', 'crear la categoría'),
    async request => ({
      status: 201,
      message: 'Categoría creada correctamente',
      data: await createMovementCategory(requireCompany(request), request.body),
    }),
  ),

  updateMovementCategory: handler(
    cashFailureTexts('updateMovementCategory', 'actualizar la categoría'),
    async request => ({
      message: 'Categoría actualizada correctamente',
      data: await updateMovementCategory(requireCompany(request), request.params.id, request.body),
    }),
  ),

  listTerminalsWithCycle: handler(
    cashFailureTexts('listTerminalsWithCycle', 'consultar los ciclos administrativos'),
    async request => ({
      message: 'Ciclos administrativos consultados correctamente',
      data: await listTerminalsWithCycle(requireCompanyUser(request)),
    }),
  ),

  getOpenOperationalCycle: handler(
    cashFailureTexts('getOpenOperationalCycle', 'consultar el ciclo administrativo'),
    async request => {
      const user = requireCompanyUser(request);
      // The terminal is handed over just as the query gave it; the company comes from the user,
      // never from the query.
      const cycle = await getOpenOperationalCycle(user.company_id, request.query.terminal_id);
      // The cycle is not sent as the service returned it. Opening and closing pass their cycle
      // through the same call, so a new handler that answers with a cycle should do so too.
      return {
        message: 'Ciclo administrativo consultado correctamente',
        data: await sanitizeOperationalCycleForUser(user, cycle),
      };
    },
  ),

  openOperationalCycle: handler(
    cashFailureTexts('openOperationalCycle', 'iniciar el ciclo administrativo'),
    async request => {
      const user = requireCompanyUser(request);
      // The service gets the user as well as the body, so the company need not be read from what
      // the client sent.
      const cycle = await openOperationalCycle(request.body, user);
      return {
        status: 201,
        message: 'Ciclo administrativo iniciado correctamente',
        data: await sanitizeOperationalCycleForUser(user, cycle),
      };
    },
  ),

  closeOperationalCycle: preparedHandler(
    cashFailureTexts('closeOperationalCycle', 'terminar el ciclo administrativo'),
    // Distributes most sales before the transaction, so that it does not block other requests for long.
    async request =>
      backfillOperationalSaleDistributionsForCycle(
        await ensureCycleAccess(requireCompanyUser(request), request.params.id),
      ),
    async request => {
      // This half receives nothing from the preparation above, whose result is ignored, and so it
      // starts again from the request.
      const user = requireCompanyUser(request);
      // Access is checked a second time because time has passed since the preparation, and the
      // cycle or the user's rights may have changed meanwhile. It also fetches the cycle anew, so
      // closing does not work on a record read before the sales were distributed.
      const cycle = await ensureCycleAccess(user, request.params.id);
      // Takes the cycle just checked instead of the id, so what is closed is what the user was
      // granted.
      const closed = await closeOperationalCycle(cycle, request.body, user);
      return {
        message: 'Ciclo administrativo terminado correctamente',
        data: await sanitizeOperationalCycleForUser(user, closed),
      };
    },
  ),

  listFundMovements: handler(
    cashFailureTexts('listFundMovements', 'consultar movimientos de fondos'),
    async request => {
      // The codes go along with the query below, so that the service can keep to the funds this
      // user may read, whichever fund the query names.
      const { companyId, codes } = await readScope(request);
      return {
        message: 'Movimientos de fondos consultados correctamente',
        data: await listFundMovements(companyId, request.query, codes),
      };
    },
  ),

  createFundMovement: handler(
    cashFailureTexts('createFundMovement', 'registrar el movimiento de fondo'),
    async request => {
      const user = requireCompanyUser(request);
      // The result is not used: the call is there to reject a terminal or cycle that the user may
      // not work with, and so it has to come before the movement is stored. It is given the body,
      // where a new movement names its place, and not the query as in readScope.
      await ensureScopedCashQuery(user, request.body);
      return {
        status: 201,
        message: 'Movimiento de fondo registrado correctamente',
        data: await createFundMovement(request.body, user),
      };
    },
  ),

  getFundBalances: handler(
    {
      log: 'getFundBalances error:',
      message: 'No fue posible consultar saldos de fondos',
      // Reading balances first books missing sales of the cycle. If that fails, the request itself is not invalid.
      statuses: { 'Selecciona un fondo activo': 500, 'Selecciona una categoría activa': 500 },
    },
    async request => {
      // The scope is settled before the balances are read, because that reading can book missing
      // sales. A request refused here therefore books nothing.
      const { companyId, codes } = await readScope(request);
      return {
        message: 'Saldos de fondos consultados correctamente',
        data: await getFundBalances(companyId, request.query, codes),
      };
    },
  ),
};
