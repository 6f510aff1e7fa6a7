import { Router } from 'express';
import { CompanyController } from '../../controllers/access/companyController.ts';
import { short } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

const canReadSettings = can('settings.organizationSettings', 'read');
const canUpdateSettings = can('settings.organizationSettings', 'update');

export const companyRoutes = Router()
  .use(authenticate)
  .get('/current', can('company', 'read'), short, CompanyController.getCurrentCompany)
  .get('/', canReadSettings, CompanyController.listCompanies)
  .post('/:id/deactivate', canUpdateSettings, CompanyController.setCompanyActiveState(false))
  .post('/:id/reactivate', canUpdateSettings, CompanyController.setCompanyActiveState(true))
  .delete('/:id', canUpdateSettings, CompanyController.deleteCompany)
  .get('/:id', can('company', 'read'), short, CompanyController.getCompanyById)
  .put('/:id', canUpdateSettings, CompanyController.updateCompany);
