import { Router } from 'express';
import { AppVersionController } from '../../controllers/integrations/appVersionController.ts';

/** Public: clients check their version before sign-in. */
export const appVersionRoutes = Router()
  .get('/', AppVersionController.getStatus)
  .get('/compare', AppVersionController.compare);
