import { Router } from 'express';
import { authenticate } from '../middleware/authenticate.ts';

/** The subjects that have no routes yet. With its first route, each moves to a file of its own. */

export const forecastRoutes = Router().use(authenticate);
export const priceOptimizationRoutes = Router().use(authenticate);
export const crossSellRoutes = Router().use(authenticate);
export const stockoutImpactRoutes = Router().use(authenticate);
export const productPerformanceRoutes = Router().use(authenticate);
export const slowMovingRoutes = Router().use(authenticate);
export const checklistTemplateRoutes = Router().use(authenticate);
export const checklistSubmissionRoutes = Router().use(authenticate);
export const companyDocumentAutofillRoutes = Router().use(authenticate);
export const pdfRoutes = Router().use(authenticate);
export const nequiPaymentRoutes = Router().use(authenticate);
export const invoiceOcrRoutes = Router().use(authenticate);

// These are open to everybody, or ask for a sign-in route by route.
export const reportRoutes = Router();
export const appVersionRoutes = Router();
export const downloadLinkRoutes = Router();
