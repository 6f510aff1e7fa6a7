import { Router } from 'express';
import { authRoutes } from './access/authRoutes.ts';
import { companyRoutes } from './access/companyRoutes.ts';
import { permissionRoutes } from './access/permissionRoutes.ts';
import { roleRoutes } from './access/roleRoutes.ts';
import { userRoutes } from './access/userRoutes.ts';
import { activityRoutes } from './activityRoutes.ts';
import { posCashRoutes } from './cash/posCashRoutes.ts';
import {
  categoryRoutes,
  clientRoutes,
  locationRoutes,
  supplierRoutes,
} from './catalog/catalogRecordRoutes.ts';
import { measurementUnitRoutes } from './catalog/measurementUnitRoutes.ts';
import { productPresentationsRoutes } from './catalog/productPresentationsRoutes.ts';
import { productRoutes } from './catalog/productRoutes.ts';
import { reservedQuantityRoutes } from './catalog/reservedQuantityRoutes.ts';
import { stockMovementRoutes } from './catalog/stockMovementRoutes.ts';
import { weightDeviceConnectionRoutes } from './catalog/weightDeviceConnectionRoutes.ts';
import { domainEventTraceRoutes } from './domainEventTraceRoutes.ts';
import { fileRoutes } from './fileRoutes.ts';
import { appVersionRoutes } from './integrations/appVersionRoutes.ts';
import { checklistSubmissionRoutes, checklistTemplateRoutes } from './integrations/checklistRoutes.ts';
import { companyDocumentAutofillRoutes, invoiceOcrRoutes, pdfRoutes } from './integrations/documentRoutes.ts';
import { downloadLinkRoutes } from './integrations/downloadLinkRoutes.ts';
import { nequiPaymentRoutes } from './integrations/nequiPaymentRoutes.ts';
import { dianBillingRoutes } from './invoicing/dianBillingRoutes.ts';
import { dianRoutes } from './invoicing/dianRoutes.ts';
import {
  crossSellRoutes,
  forecastRoutes,
  priceOptimizationRoutes,
  productPerformanceRoutes,
  slowMovingRoutes,
  stockoutImpactRoutes,
} from './reports/analysisRoutes.ts';
import { dashboardRoutes } from './reports/dashboardRoutes.ts';
import { reportRoutes } from './reports/reportRoutes.ts';
import { creditAccountRoutes } from './sales/creditAccountRoutes.ts';
import { paymentMethodRoutes } from './sales/paymentMethodRoutes.ts';
import { posSaleRoutes } from './sales/posSaleRoutes.ts';
import { posTerminalRoutes } from './sales/posTerminalRoutes.ts';
import { quotationRoutes } from './sales/quotationRoutes.ts';
import { settingsRoutes } from './settingsRoutes.ts';

/** All API routes. A request that a router does not handle continues to the next matching one. */
export const routes = Router()
  .use('/api/auth', authRoutes)
  .use('/api/roles', roleRoutes)
  .use('/api/users', userRoutes)
  .use('/api/settings', settingsRoutes)
  .use('/api/companies', companyRoutes)
  .use('/api/files', fileRoutes)
  .use('/api/locations', locationRoutes)
  .use('/api/suppliers', supplierRoutes)
  .use('/api/clients', clientRoutes)
  .use('/api/categories', categoryRoutes)
  .use('/api/measurement-units', measurementUnitRoutes)
  .use('/api/weight-device-connections', weightDeviceConnectionRoutes)
  .use('/api/products', productRoutes)
  .use('/api/stockMovements', stockMovementRoutes)
  .use('/api/payment-methods', paymentMethodRoutes)
  .use('/api/activities', activityRoutes)
  .use('/api/dashboard', dashboardRoutes)
  .use('/api/reserved-quantities', reservedQuantityRoutes)
  .use('/api/permissions', permissionRoutes)
  .use('/api/reports', reportRoutes)
  .use('/api/forecast', forecastRoutes)
  .use('/api/price-optimization', priceOptimizationRoutes)
  .use('/api/cross-sell', crossSellRoutes)
  .use('/api/stockout-impact', stockoutImpactRoutes)
  .use('/api/product-performance', productPerformanceRoutes)
  .use('/api/slow-moving', slowMovingRoutes)
  .use('/api/pos-terminals', posTerminalRoutes)
  .use('/api/pos-sales', posSaleRoutes)
  .use('/api/credit-accounts', creditAccountRoutes)
  .use('/api/quotations', quotationRoutes)
  .use('/api/pos-cash', posCashRoutes)
  .use('/api/domain-event-traces', domainEventTraceRoutes)
  .use('/api/product-presentations', productPresentationsRoutes)
  .use('/api/checklist-templates', checklistTemplateRoutes)
  .use('/api/checklist-submissions', checklistSubmissionRoutes)
  .use('/api/app-version', appVersionRoutes)
  .use('/api/dian', dianRoutes)
  .use('/api', dianBillingRoutes)
  .use('/api/company-documents', companyDocumentAutofillRoutes)
  .use('/api/pdf', pdfRoutes)
  .use('/api/nequi', nequiPaymentRoutes)
  .use('/api/invoice-ocr', invoiceOcrRoutes)
  .use('/api/download-links', downloadLinkRoutes);
