/*
 * Serves quotations, from listing and editing to converting them into sales. Handlers pass the
 * path id and body unchanged to the services, along with the company or, for creating, converting
 * and finding a place of sale, the whole user. Responses to the client are in Spanish, while log
 * labels are in English. All endpoints demand a company and use the same message when it is
 * missing.
 */
import type { Request } from 'express';
import type { FailureResponse } from '../../lib/errors.ts';
import { getQuotation, listQuotations } from '../../services/sales/quotationReading.ts';
import {
  convertToSale,
  createQuotation,
  deleteQuotation,
  findTerminalForCreditSale,
  updateQuotation,
} from '../../services/sales/quotationService.ts';
import { capitalized } from '../../utils/text.ts';
import { handler, requireCompany, requireCompanyUser } from '../handler.ts';

const NO_COMPANY = 'Company context is required to manage quotations';
/**
 * Keeps the quotation message attached to the company check. Endpoints that need the user pass
 * `NO_COMPANY` to `requireCompanyUser` themselves.
 */
const companyOf = (request: Request) => requireCompany(request, NO_COMPANY);

/**
 * Takes an English phrase for the log and a Spanish one for the client: "get quotation" and
 * "cargar la cotización" give "Get quotation error:" and "No se pudo cargar la cotización". It is
 * local and differs from the function of the same name in the shared handler module.
 */
const failureTexts = (what: string, doing: string): FailureResponse => ({
  log: `${capitalized(what)} error:`,
  message: `No se pudo ${doing}`,
  // Missing records that a quotation refers to give 404 here.
  statuses: { 'Client not found': 404, 'Location not found': 404, 'POS terminal not found': 404 },
});

/**
 * The list has its own texts, in the plural and without the 404 entries. Its result is spread
 * because it holds several response fields, while single results go under `data`. Creating is the
 * one endpoint here that sets a status, 201.
 */
export const QuotationController = {
  list: handler(
    { log: 'List quotations error:', message: 'No se pudieron cargar las cotizaciones' },
    async request => ({
      message: 'Cotizaciones cargadas',
      ...(await listQuotations(companyOf(request), request.query)),
    }),
  ),

  getById: handler(failureTexts('get quotation', 'cargar la cotización'), async request => ({
    message: 'Cotización cargada',
    data: await getQuotation(request.params.id, companyOf(request)),
  })),

  create: handler(failureTexts('create quotation', 'crear la cotización'), async request => ({
    status: 201,
    message: 'Cotización creada',
    data: await createQuotation(request.body, requireCompanyUser(request, NO_COMPANY)),
  })),

  update: handler(failureTexts('update quotation', 'actualizar la cotización'), async request => ({
    message: 'Cotización actualizada',
    data: await updateQuotation(request.params.id, request.body, companyOf(request)),
  })),

  delete: handler(failureTexts('delete quotation', 'eliminar la cotización'), async request => {
    // Awaited although the result is unused, so that a failed deletion reaches the handler before
    // success is reported.
    await deleteQuotation(request.params.id, companyOf(request));
    return { message: 'Cotización eliminada' };
  }),

  findPlace: handler(failureTexts('find quotation place', 'cargar la cotización'), async request => ({
    message: 'Lugar de venta consultado',
    data: await findTerminalForCreditSale(request.params.id, requireCompanyUser(request, NO_COMPANY)),
  })),

  convertToSale: handler(failureTexts('convert quotation', 'convertir la cotización'), async request => ({
    message: 'Cotización convertida a venta',
    data: await convertToSale(request.params.id, request.body, requireCompanyUser(request, NO_COMPANY)),
  })),
};
