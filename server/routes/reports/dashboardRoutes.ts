/*
 * Serves the figures of the dashboard. There is no router-wide `authenticate`: each route gets its
 * whole chain from `viewDashboard`, which also sets the subject for the activity log.
 */
import { Router } from 'express';
import { DashboardController } from '../../controllers/reports/dashboardController.ts';
import type { ActivitySubject } from '../../services/activityService.ts';
import { reportMiddleware } from './reportMiddleware.ts';

/**
 * A route added without this chain would be open to callers who are not signed in.
 */
const viewDashboard = (entityType: ActivitySubject) => reportMiddleware('dashboard', entityType);

export const dashboardRoutes = Router()
  .get('/admin/stats', viewDashboard('dashboard'), DashboardController.getAdminStats)
  .get('/admin/shift-stats', viewDashboard('dashboard'), DashboardController.getShiftStats)
  .get('/recent-activities', viewDashboard('dashboard_activities'), DashboardController.getRecentActivities)
  .get(
    '/category-distribution',
    viewDashboard('dashboard_distribution'),
    DashboardController.getCategoryDistribution,
  )
  .get(
    '/supplier-contribution',
    viewDashboard('dashboard_supplier'),
    DashboardController.getSupplierContribution,
  );
