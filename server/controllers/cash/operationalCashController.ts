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
import { handler, preparedHandler, requireCompany, sellerOf } from '../answer.ts';
import { notPossible } from './notPossible.ts';

/** Company and fund codes whose movements and balances the user may read, for the terminal or cycle in the query. */
async function readScope(request: Request) {
  const user = sellerOf(request);
  const terminal = await ensureScopedCashQuery(user, request.query);
  return { companyId: user.company_id, codes: await getVisibleFundCodes(user, terminal) };
}

export const OperationalCashController = {
  listFunds: handler(notPossible('listFunds', 'consultar fondos'), async request => {
    const user = sellerOf(request);
    const codes = await getVisibleFundCodes(user, readKey(request.query.terminal_id));
    return { message: 'Fondos consultados correctamente', data: await listFunds(user.company_id, codes) };
  }),

  createFund: handler(notPossible('createFund', 'crear el fondo'), async request => ({
    status: 201,
    message: 'Fondo creado correctamente',
    data: await createFund(requireCompany(request), request.body),
  })),

  updateFund: handler(notPossible('updateFund', 'actualizar el fondo'), async request => ({
    message: 'Fondo actualizado correctamente',
    data: await updateFund(requireCompany(request), request.params.id, request.body),
  })),

  listMovementCategories: handler(
    notPossible('listMovementCategories', 'consultar categorías'),
    async request => ({
      message: 'Categorías consultadas correctamente',
      data: await listMovementCategories(requireCompany(request)),
    }),
  ),

  createMovementCategory: handler(
    notPossible('createMovementCategory', 'crear la categoría'),
    async request => ({
      status: 201,
      message: 'Categoría creada correctamente',
      data: await createMovementCategory(requireCompany(request), request.body),
    }),
  ),

  updateMovementCategory: handler(
    notPossible('updateMovementCategory', 'actualizar la categoría'),
    async request => ({
      message: 'Categoría actualizada correctamente',
      data: await updateMovementCategory(requireCompany(request), request.params.id, request.body),
    }),
  ),

  listTerminalsWithCycle: handler(
    notPossible('listTerminalsWithCycle', 'consultar los ciclos administrativos'),
    async request => ({
      message: 'Ciclos administrativos consultados correctamente',
      data: await listTerminalsWithCycle(sellerOf(request)),
    }),
  ),

  getOpenOperationalCycle: handler(
    notPossible('getOpenOperationalCycle', 'consultar el ciclo administrativo'),
    async request => {
      const user = sellerOf(request);
      const cycle = await getOpenOperationalCycle(user.company_id, request.query.terminal_id);
      return {
        message: 'Ciclo administrativo consultado correctamente',
        data: await sanitizeOperationalCycleForUser(user, cycle),
      };
    },
  ),

  openOperationalCycle: handler(
    notPossible('openOperationalCycle', 'iniciar el ciclo administrativo'),
    async request => {
      const user = sellerOf(request);
      const cycle = await openOperationalCycle(request.body, user);
      return {
        status: 201,
        message: 'Ciclo administrativo iniciado correctamente',
        data: await sanitizeOperationalCycleForUser(user, cycle),
      };
    },
  ),

  closeOperationalCycle: preparedHandler(
    notPossible('closeOperationalCycle', 'terminar el ciclo administrativo'),
    // Distributes most sales before the transaction, so that it does not block other requests for long.
    async request =>
      backfillOperationalSaleDistributionsForCycle(
        await ensureCycleAccess(sellerOf(request), request.params.id),
      ),
    async request => {
      const user = sellerOf(request);
      const cycle = await ensureCycleAccess(user, request.params.id);
      const closed = await closeOperationalCycle(cycle, request.body, user);
      return {
        message: 'Ciclo administrativo terminado correctamente',
        data: await sanitizeOperationalCycleForUser(user, closed),
      };
    },
  ),

  listFundMovements: handler(
    notPossible('listFundMovements', 'consultar movimientos de fondos'),
    async request => {
      const { companyId, codes } = await readScope(request);
      return {
        message: 'Movimientos de fondos consultados correctamente',
        data: await listFundMovements(companyId, request.query, codes),
      };
    },
  ),

  createFundMovement: handler(
    notPossible('createFundMovement', 'registrar el movimiento de fondo'),
    async request => {
      const user = sellerOf(request);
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
      const { companyId, codes } = await readScope(request);
      return {
        message: 'Saldos de fondos consultados correctamente',
        data: await getFundBalances(companyId, request.query, codes),
      };
    },
  ),
};
