import { requestDownloadLink } from '../../services/integrations/downloadEmailService.ts';
import { answer } from '../answer.ts';

export const DownloadLinkController = {
  sendEmail: answer(
    async ({ body }) => ({
      message: 'Download link sent successfully',
      data: await requestDownloadLink(body ?? {}),
    }),
    { log: 'Download link email error:', message: 'Failed to send download link' },
  ),
};
