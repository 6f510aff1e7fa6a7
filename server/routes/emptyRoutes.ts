import { Router } from 'express';
import { authenticate } from '../middleware/authenticate.ts';

/** The subjects that have no routes yet. With its first route, each moves to a file of its own. */

export const forecastRoutes = Router().use(authenticate);
export const priceOptimizationRoutes = Router().use(authenticate);
export const crossSellRoutes = Router().use(authenticate);
export const stockoutImpactRoutes = Router().use(authenticate);
export const productPerformanceRoutes = Router().use(authenticate);
export const slowMovingRoutes = Router().use(authenticate);

// These ask for a sign-in route by route.
export const reportRoutes = Router();
