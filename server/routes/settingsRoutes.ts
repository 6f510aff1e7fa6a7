/*
 * Serves the settings and the public logo. Everything declared after `.use(authenticate)` requires
 * sign-in, and then a right that depends on the route.
 */
import { Router } from 'express';
import { SettingsController } from '../controllers/settingsController.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';
import { shortRead } from '../middleware/readPriority.ts';

const canRead = can('settings.additionalSettings', 'read');
const canUpdate = can('settings.additionalSettings', 'update');

/**
 * The logo route must stay first: further down it would require sign-in, and
 * '/:company_id/:setting_key' would match it with 'public' as the company id.
 */
export const settingsRoutes = Router()
  .get('/public/logo', shortRead, SettingsController.getOrganizationLogo)
  .use(authenticate)
  .get('/', can('settings.organizationSettings', 'read'), SettingsController.getSettings)
  .post('/', canUpdate, SettingsController.createSetting)
  .put('/bulk/:company_id', canUpdate, SettingsController.bulkUpdateSettings)
  .get('/:company_id/:setting_key', canRead, shortRead, SettingsController.getSetting)
  .patch('/:company_id/:setting_key', canUpdate, SettingsController.updateSetting);
