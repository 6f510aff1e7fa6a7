/*
 * Has a download link sent, without a transaction around the work. The service receives the
 * client's remote address and the body, or an empty object if there is none.
 */
import { requestDownloadLink } from '../../services/integrations/downloadEmailService.ts';
import { nonTransactionalHandler } from '../handler.ts';
import { remoteAddressOf } from '../remoteAddressOf.ts';

export const DownloadLinkController = {
  sendEmail: nonTransactionalHandler(
    { log: 'Download link email error:', message: 'Failed to send download link' },
    async request => ({
      message: 'Download link sent successfully',
      data: await requestDownloadLink(remoteAddressOf(request), request.body ?? {}),
    }),
  ),
};
