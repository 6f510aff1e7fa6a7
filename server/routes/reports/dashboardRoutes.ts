import { Router } from 'express';
import { DashboardController } from '../../controllers/reports/dashboardController.ts';
import { activityMiddleware } from '../../middleware/activityMiddleware.ts';
import { aside } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

/** An open dashboard asks every few seconds, and one record of it is enough. */
const RESTING_MINUTES = 5;

const look = (entityType: string) => [
  authenticate,
  can('dashboard', 'read'),
  activityMiddleware({ action: 'view', entityType }, RESTING_MINUTES),
  aside,
];

export const dashboardRoutes = Router()
  .get('/admin/stats', look('dashboard'), DashboardController.getAdminStats)
  .get('/recent-activities', look('dashboard_activities'), DashboardController.getRecentActivities)
  .get('/category-distribution', look('dashboard_distribution'), DashboardController.getCategoryDistribution)
  .get('/supplier-contribution', look('dashboard_supplier'), DashboardController.getSupplierContribution);
