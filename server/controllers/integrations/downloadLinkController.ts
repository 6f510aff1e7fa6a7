import { requestDownloadLink } from '../../services/integrations/downloadEmailService.ts';
import { handler } from '../answer.ts';
import { callerOf } from '../callerOf.ts';

export const DownloadLinkController = {
  sendEmail: handler(
    { log: 'Download link email error:', message: 'Failed to send download link' },
    async request => ({
      message: 'Download link sent successfully',
      data: await requestDownloadLink(callerOf(request), request.body ?? {}),
    }),
    'nobody has signed in',
  ),
};
