import { Router } from 'express';
import { SettingsController } from '../controllers/settingsController.ts';
import { short } from '../middleware/aside.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';

const canRead = can('settings.additionalSettings', 'read');
const canUpdate = can('settings.additionalSettings', 'update');

export const settingsRoutes = Router()
  .get('/public/logo', short, SettingsController.getOrganizationLogo)
  .use(authenticate)
  .get('/', can('settings.organizationSettings', 'read'), SettingsController.getSettings)
  .post('/', canUpdate, SettingsController.createSetting)
  .put('/bulk/:company_id', canUpdate, SettingsController.bulkUpdateSettings)
  .get('/:company_id/:setting_key', canRead, short, SettingsController.getSetting)
  .patch('/:company_id/:setting_key', canUpdate, SettingsController.updateSetting);
