import { requestDownloadLink } from '../../services/integrations/downloadEmailService.ts';
import { plainHandler } from '../answer.ts';
import { callerOf } from '../callerOf.ts';

export const DownloadLinkController = {
  sendEmail: plainHandler(
    { log: 'Download link email error:', message: 'Failed to send download link' },
    async request => ({
      message: 'Download link sent successfully',
      data: await requestDownloadLink(callerOf(request), request.body ?? {}),
    }),
  ),
};
