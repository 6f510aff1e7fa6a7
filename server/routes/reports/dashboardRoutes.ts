import { Router } from 'express';
import { DashboardController } from '../../controllers/reports/dashboardController.ts';
import { activityMiddleware } from '../../middleware/activityMiddleware.ts';
import { aside } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

/** An open dashboard asks every few seconds. */
const RESTING_MINUTES = 5;
const seen = (entityType: string) => activityMiddleware({ action: 'view', entityType }, RESTING_MINUTES);

export const dashboardRoutes = Router()
  .use(authenticate, can('dashboard', 'read'))
  .get('/admin/stats', seen('dashboard'), aside, DashboardController.getAdminStats)
  .get('/recent-activities', seen('dashboard_activities'), aside, DashboardController.getRecentActivities)
  .get(
    '/category-distribution',
    seen('dashboard_distribution'),
    aside,
    DashboardController.getCategoryDistribution,
  )
  .get(
    '/supplier-contribution',
    seen('dashboard_supplier'),
    aside,
    DashboardController.getSupplierContribution,
  );
