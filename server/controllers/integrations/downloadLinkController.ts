import { requestDownloadLink } from '../../services/integrations/downloadEmailService.ts';
import { answer } from '../answer.ts';
import { callerOf } from '../callerOf.ts';

export const DownloadLinkController = {
  sendEmail: answer(
    async request => ({
      message: 'Download link sent successfully',
      data: await requestDownloadLink(callerOf(request), request.body ?? {}),
    }),
    { log: 'Download link email error:', message: 'Failed to send download link' },
  ),
};
