import { Router } from 'express';
import { DashboardController } from '../../controllers/reports/dashboardController.ts';
import type { ActivitySubject } from '../../services/activityService.ts';
import { look } from './look.ts';

const read = (entityType: ActivitySubject) => look('dashboard', entityType);

export const dashboardRoutes = Router()
  .get('/admin/stats', read('dashboard'), DashboardController.getAdminStats)
  .get('/admin/shift-stats', read('dashboard'), DashboardController.getShiftStats)
  .get('/recent-activities', read('dashboard_activities'), DashboardController.getRecentActivities)
  .get('/category-distribution', read('dashboard_distribution'), DashboardController.getCategoryDistribution)
  .get('/supplier-contribution', read('dashboard_supplier'), DashboardController.getSupplierContribution);
