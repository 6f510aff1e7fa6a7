import type { Request } from 'express';
import { getQuotation, listQuotations } from '../../services/sales/quotationReading.ts';
import {
  convertToSale,
  createQuotation,
  deleteQuotation,
  findPlaceToLend,
  updateQuotation,
} from '../../services/sales/quotationService.ts';
import { handler, requireCompany, sellerOf } from '../answer.ts';

const NO_COMPANY = 'Company context is required to manage quotations';
const companyOf = (request: Request) => requireCompany(request, NO_COMPANY);

/** Whatever a request names in vain is missing, and no wrong value. */
const statuses = { 'Client not found': 404, 'Location not found': 404, 'POS terminal not found': 404 };

export const QuotationController = {
  list: handler(
    { log: 'List quotations error:', message: 'No se pudieron cargar las cotizaciones' },
    async request => ({
      message: 'Cotizaciones cargadas',
      ...(await listQuotations(companyOf(request), request.query)),
    }),
  ),

  getById: handler(
    { log: 'Get quotation error:', message: 'No se pudo cargar la cotización' },
    async request => ({
      message: 'Cotización cargada',
      data: await getQuotation(request.params.id, companyOf(request)),
    }),
  ),

  create: handler(
    { log: 'Create quotation error:', message: 'No se pudo crear la cotización', statuses },
    async request => ({
      status: 201,
      message: 'Cotización creada',
      data: await createQuotation(request.body, sellerOf(request, NO_COMPANY)),
    }),
  ),

  update: handler(
    { log: 'Update quotation error:', message: 'No se pudo actualizar la cotización', statuses },
    async request => ({
      message: 'Cotización actualizada',
      data: await updateQuotation(request.params.id, request.body, companyOf(request)),
    }),
  ),

  delete: handler(
    { log: 'Delete quotation error:', message: 'No se pudo eliminar la cotización' },
    async request => {
      await deleteQuotation(request.params.id, companyOf(request));
      return { message: 'Cotización eliminada' };
    },
  ),

  findPlace: handler(
    { log: 'Find quotation place error:', message: 'No se pudo cargar la cotización', statuses },
    async request => ({
      message: 'Lugar de venta consultado',
      data: await findPlaceToLend(request.params.id, sellerOf(request, NO_COMPANY)),
    }),
  ),

  convertToSale: handler(
    { log: 'Convert quotation error:', message: 'No se pudo convertir la cotización', statuses },
    async request => ({
      message: 'Cotización convertida a venta',
      data: await convertToSale(request.params.id, request.body, sellerOf(request, NO_COMPANY)),
    }),
  ),
};
