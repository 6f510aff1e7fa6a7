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
import { short } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import type { ActivitySubject } from '../../services/activityService.ts';

// What these read for long they read aside by themselves: several requests can wait for the same.

const look = (entityType: ActivitySubject) => [
  can('aiReports', 'read'),
  activityMiddleware({ action: 'view', entityType }),
];

export const forecastRoutes = Router()
  .use(authenticate, short)
  .get('/', look('forecast'), ForecastController.generateForecast)
  .get('/product/:productId', look('forecast_product'), ForecastController.getProductForecast);

export const priceOptimizationRoutes = Router()
  .use(authenticate, short)
  .get('/', look('price_optimization'), PriceOptimizationController.generateRecommendations)
  .get(
    '/product/:productId',
    look('price_optimization_product'),
    PriceOptimizationController.getProductRecommendation,
  );

export const crossSellRoutes = Router()
  .use(authenticate, short)
  .get('/', look('cross_sell'), CrossSellController.generate)
  .get('/product/:productId', can('aiReports', 'read'), CrossSellController.getProduct);

export const productPerformanceRoutes = Router()
  .use(authenticate, short)
  .get('/', look('product_performance'), ProductPerformanceController.generateAnalysis);

export const slowMovingRoutes = Router()
  .use(authenticate, short)
  .get('/', look('slow_moving'), SlowMovingController.getAlerts);

export const stockoutImpactRoutes = Router()
  .use(authenticate, short)
  .get('/', look('stockout_impact'), StockoutImpactController.generateAnalysis);
