/*
 * Answers read requests about credit accounts: balances, history, open credits and open registers.
 * Each endpoint first obtains the company or the company's user, then converts query or path
 * values and awaits one service. Paged services return several response fields, which are spread
 * beside the message; the others return a value that goes under `data`.
 */
import type { Request } from 'express';
import {
  getDebtTotals,
  listCreditAccounts,
  listCreditHistory,
  listOpenCredits,
} from '../../services/sales/creditAccounts.ts';
import { listOpenRegisters } from '../../services/terminals/openRegisters.ts';
import { PAGINATION } from '../../utils/constants.ts';
import { readKey, readNumber, readText } from '../../utils/input.ts';
import { readPage } from '../../utils/pagination.ts';
import { handler, requireCompany, requireCompanyUser } from '../handler.ts';

/**
 * Used by both paged lists, so neither can be asked for more rows than the cap.
 */
function pageOf({ query }: Request) {
  const { page, limit } = readPage(query);
  // Lowers a limit above the maximum instead of refusing it. The page number is passed on as read.
  return { page, limit: Math.min(limit, PAGINATION.MAX_LIMIT) };
}

/**
 * Shared by all the endpoints below, so the log label alone does not tell which of them failed.
 */
const FAILURE_TEXTS = {
  log: 'Credit accounts error:',
  message: 'No fue posible consultar las cuentas fiadas',
};

/**
 * Missing input is handled per endpoint: no search text becomes an empty string, an unreadable
 * client key becomes 0, and `client_id` goes to the history as read. The registers need the whole
 * user, not just the company number.
 */
export const CreditAccountController = {
  list: handler(FAILURE_TEXTS, async request => ({
    message: 'Cuentas fiadas consultadas',
    ...(await listCreditAccounts(
      requireCompany(request),
      pageOf(request),
      readText(request.query.search) ?? '',
    )),
  })),

  getTotals: handler(FAILURE_TEXTS, async request => ({
    message: 'Saldo pendiente consultado',
    data: await getDebtTotals(requireCompany(request)),
  })),

  listHistory: handler(FAILURE_TEXTS, async request => ({
    message: 'Histórico de fiados consultado',
    ...(await listCreditHistory(
      requireCompany(request),
      pageOf(request),
      readNumber(request.query.client_id),
    )),
  })),

  listRegisters: handler(FAILURE_TEXTS, async request => ({
    message: 'Cajas abiertas consultadas',
    data: await listOpenRegisters(requireCompanyUser(request)),
  })),

  listOpen: handler(FAILURE_TEXTS, async request => ({
    message: 'Cuentas abiertas consultadas',
    data: await listOpenCredits(requireCompany(request), readKey(request.params.client) ?? 0),
  })),
};
