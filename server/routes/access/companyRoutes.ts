/*
 * Lets signed-in users read companies and, with rights to the organization settings, list, change,
 * deactivate or delete them. Reading a single company takes only the right to read companies.
 */
import { Router } from 'express';
import { CompanyController } from '../../controllers/access/companyController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';

const canReadSettings = can('settings.organizationSettings', 'read');
const canUpdateSettings = can('settings.organizationSettings', 'update');

/**
 * `/current` must stay above `/:id`, or "current" would be taken for an id.
 * `setCompanyActiveState` returns a handler for the given state.
 */
export const companyRoutes = Router()
  .use(authenticate)
  .get('/current', can('company', 'read'), shortRead, CompanyController.getCurrentCompany)
  .get('/', canReadSettings, CompanyController.listCompanies)
  .post('/:id/deactivate', canUpdateSettings, CompanyController.setCompanyActiveState(false))
  .post('/:id/reactivate', canUpdateSettings, CompanyController.setCompanyActiveState(true))
  .delete('/:id', canUpdateSettings, CompanyController.deleteCompany)
  .get('/:id', can('company', 'read'), shortRead, CompanyController.getCompanyById)
  .put('/:id', canUpdateSettings, CompanyController.updateCompany);
