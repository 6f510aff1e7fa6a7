import { Router } from 'express';
import { DownloadLinkController } from '../../controllers/integrations/downloadLinkController.ts';

/** Public: users request the download link before they have an account. */
export const downloadLinkRoutes = Router().post('/email', DownloadLinkController.sendEmail);
