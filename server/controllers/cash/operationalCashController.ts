import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import { getFundBalances, listFundMovements } from '../../services/cash/fundMovementReading.ts';
import { createFundMovement } from '../../services/cash/fundMovementService.ts';
import { createFund, listFunds, updateFund } from '../../services/cash/fundService.ts';
import {
  createMovementCategory,
  listMovementCategories,
  updateMovementCategory,
} from '../../services/cash/movementCategoryService.ts';
import {
  assertCanCreateMovement,
  ensureCycleAccess,
  ensureScopedCashQuery,
  getVisibleFundCodes,
  getVisibleFundCodesForScope,
  sanitizeOperationalCycleForUser,
} from '../../services/cash/operationalCashAccessService.ts';
import {
  closeOperationalCycle,
  getOpenOperationalCycle,
  openOperationalCycle,
} from '../../services/cash/operationalCycleService.ts';
import {
  ensureTerminalAccess,
  userCanUseOperationalCashAction,
} from '../../services/cash/terminalAccessService.ts';
import { readKey } from '../../utils/input.ts';
import { answer, answerOnce, requireCompany } from '../answer.ts';

async function requireCycleAction(request: Request, terminalId: unknown, action: string, refusal: string) {
  const companyId = requireCompany(request);
  await ensureTerminalAccess(request, terminalId, companyId);
  if (await userCanUseOperationalCashAction(request, companyId, terminalId, action)) return companyId;
  throw new HttpError(403, refusal);
}

/** What a query of movements or balances may show: the company's funds that the user sees there. */
async function readScope(request: Request) {
  const companyId = requireCompany(request);
  const terminalId = await ensureScopedCashQuery(request, request.query, companyId);
  return { companyId, codes: await visibleFundCodes(request, terminalId, companyId) };
}

const visibleFundCodes = (request: Request, terminalId: number | null, companyId: number) =>
  terminalId
    ? getVisibleFundCodesForScope(request, terminalId, companyId)
    : getVisibleFundCodes(request.user);

export const OperationalCashController = {
  listFunds: answer(
    async request => {
      const companyId = requireCompany(request);
      const { terminal_id } = request.query;
      await ensureTerminalAccess(request, terminal_id, companyId);
      const codes = await visibleFundCodes(request, readKey(terminal_id) ?? null, companyId);
      return { message: 'Fondos consultados correctamente', data: await listFunds(companyId, codes) };
    },
    { log: 'listFunds error:', message: 'No fue posible consultar fondos' },
  ),

  createFund: answer(
    async request => ({
      status: 201,
      message: 'Fondo creado correctamente',
      data: await createFund(requireCompany(request), request.body),
    }),
    { log: 'createFund error:', message: 'No fue posible crear el fondo' },
  ),

  updateFund: answer(
    async request => ({
      message: 'Fondo actualizado correctamente',
      data: await updateFund(requireCompany(request), request.params.id, request.body),
    }),
    { log: 'updateFund error:', message: 'No fue posible actualizar el fondo' },
  ),

  listMovementCategories: answer(
    async request => ({
      message: 'Categorías consultadas correctamente',
      data: await listMovementCategories(requireCompany(request)),
    }),
    { log: 'listMovementCategories error:', message: 'No fue posible consultar categorías' },
  ),

  createMovementCategory: answer(
    async request => ({
      status: 201,
      message: 'Categoría creada correctamente',
      data: await createMovementCategory(requireCompany(request), request.body),
    }),
    { log: 'createMovementCategory error:', message: 'No fue posible crear la categoría' },
  ),

  updateMovementCategory: answer(
    async request => ({
      message: 'Categoría actualizada correctamente',
      data: await updateMovementCategory(requireCompany(request), request.params.id, request.body),
    }),
    { log: 'updateMovementCategory error:', message: 'No fue posible actualizar la categoría' },
  ),

  getOpenOperationalCycle: answer(
    async request => {
      const { terminal_id } = request.query;
      const refusal = 'No tienes permiso para ver ciclos de este punto';
      const companyId = await requireCycleAction(request, terminal_id, 'cycle.read', refusal);
      const cycle = await getOpenOperationalCycle(companyId, terminal_id);
      return {
        message: 'Ciclo administrativo consultado correctamente',
        data: await sanitizeOperationalCycleForUser(request, cycle),
      };
    },
    { log: 'getOpenOperationalCycle error:', message: 'No fue posible consultar el ciclo administrativo' },
  ),

  openOperationalCycle: answer(
    async request => {
      const refusal = 'No tienes permiso para crear ciclos en este punto';
      const companyId = await requireCycleAction(request, request.body.terminal_id, 'cycle.create', refusal);
      const cycle = await openOperationalCycle(companyId, request.body, request.user.user_id);
      return {
        status: 201,
        message: 'Ciclo administrativo iniciado correctamente',
        data: await sanitizeOperationalCycleForUser(request, cycle),
      };
    },
    { log: 'openOperationalCycle error:', message: 'No fue posible iniciar el ciclo administrativo' },
  ),

  closeOperationalCycle: answer(
    async request => {
      const { terminal_id, cycle_id } = await ensureCycleAccess(
        request,
        request.params.id,
        requireCompany(request),
      );
      const refusal = 'No tienes permiso para editar ciclos de este punto';
      const companyId = await requireCycleAction(request, terminal_id, 'cycle.update', refusal);
      const cycle = await closeOperationalCycle(companyId, cycle_id, request.body, request.user.user_id);
      return {
        message: 'Ciclo administrativo terminado correctamente',
        data: await sanitizeOperationalCycleForUser(request, cycle),
      };
    },
    { log: 'closeOperationalCycle error:', message: 'No fue posible terminar el ciclo administrativo' },
  ),

  listFundMovements: answer(
    async request => {
      const { companyId, codes } = await readScope(request);
      return {
        message: 'Movimientos de fondos consultados correctamente',
        data: await listFundMovements(companyId, request.query, codes),
      };
    },
    { log: 'listFundMovements error:', message: 'No fue posible consultar movimientos de fondos' },
  ),

  createFundMovement: answerOnce(
    async request => {
      const companyId = requireCompany(request);
      await ensureScopedCashQuery(request, request.body, companyId);
      return {
        status: 201,
        message: 'Movimiento de fondo registrado correctamente',
        data: await createFundMovement(companyId, request.body, request.user.user_id, movement =>
          assertCanCreateMovement(request, movement, companyId),
        ),
      };
    },
    { log: 'createFundMovement error:', message: 'No fue posible registrar el movimiento de fondo' },
  ),

  getFundBalances: answer(
    async request => {
      const { companyId, codes } = await readScope(request);
      return {
        message: 'Saldos de fondos consultados correctamente',
        data: await getFundBalances(companyId, request.query, codes),
      };
    },
    {
      log: 'getFundBalances error:',
      message: 'No fue posible consultar saldos de fondos',
      // The balances of a cycle need its sales to be booked first.
      statuses: { 'Selecciona un fondo activo': 500, 'Selecciona una categoría activa': 500 },
    },
  ),
};
