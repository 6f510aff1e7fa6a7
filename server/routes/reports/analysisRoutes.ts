/*
 * Publishes the analyses, with one router for each kind so that they can be mounted separately.
 * Each router authenticates and sets the read priority for all its routes; the route then checks
 * the right to the AI reports. Where `viewAnalysis` is used, the view is also logged before the
 * controller runs, and a request that `can` stops leaves no entry.
 */
import { Router } from 'express';
import {
  CrossSellController,
  ForecastController,
  PriceOptimizationController,
  ProductPerformanceController,
  SlowMovingController,
  StockoutImpactController,
} from '../../controllers/reports/analysisController.ts';
import { activityMiddleware } from '../../middleware/activityMiddleware.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';
import type { ActivitySubject } from '../../services/activityService.ts';

// All are marked `shortRead`, because analyses run their long reads separately: concurrent requests share them.

const viewAnalysis = (entityType: ActivitySubject) => [
  can('aiReports', 'read'),
  activityMiddleware({ action: 'view', entityType }),
];

/**
 * The overall forecast and that of a single product are logged under different subjects, so the
 * activity log can tell them apart.
 */
export const forecastRoutes = Router()
  .use(authenticate, shortRead)
  .get('/', viewAnalysis('forecast'), ForecastController.generateForecast)
  .get('/product/:productId', viewAnalysis('forecast_product'), ForecastController.getProductForecast);

export const priceOptimizationRoutes = Router()
  .use(authenticate, shortRead)
  .get('/', viewAnalysis('price_optimization'), PriceOptimizationController.generateRecommendations)
  .get(
    '/product/:productId',
    viewAnalysis('price_optimization_product'),
    PriceOptimizationController.getProductRecommendation,
  );

/**
 * The route for one product checks the right only, without `viewAnalysis`, so opening it adds no
 * entry to the activity log.
 */
export const crossSellRoutes = Router()
  .use(authenticate, shortRead)
  .get('/', viewAnalysis('cross_sell'), CrossSellController.generate)
  .get('/product/:productId', can('aiReports', 'read'), CrossSellController.getProduct);

export const productPerformanceRoutes = Router()
  .use(authenticate, shortRead)
  .get('/', viewAnalysis('product_performance'), ProductPerformanceController.generateAnalysis);

export const slowMovingRoutes = Router()
  .use(authenticate, shortRead)
  .get('/', viewAnalysis('slow_moving'), SlowMovingController.getAlerts);

export const stockoutImpactRoutes = Router()
  .use(authenticate, shortRead)
  .get('/', viewAnalysis('stockout_impact'), StockoutImpactController.generateAnalysis);
