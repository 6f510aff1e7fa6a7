import { Router } from 'express';
import { DownloadLinkController } from '../../controllers/integrations/downloadLinkController.ts';

/** Whoever wants to install the app has no account yet. */
export const downloadLinkRoutes = Router().post('/email', DownloadLinkController.sendEmail);
