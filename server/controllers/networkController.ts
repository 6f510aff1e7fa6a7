import type { RequestHandler } from 'express';
import { settings } from '../config/settings.ts';
import { ownUrls } from '../lib/ownUrls.ts';

/** Public endpoints for devices before sign-in: health check, and the URLs of this server in the local network. */
export const NetworkController: Record<'getHealth' | 'getWorkspace', RequestHandler> = {
  getHealth(_request, response) {
    response.json({
      success: true,
      message: 'Server is running',
      timestamp: new Date().toISOString(),
      environment: settings.runMode,
    });
  },

  getWorkspace(_request, response) {
    const port = Number(settings.port);
    const urls = ownUrls();
    const primaryUrl = urls[0] ?? `http://127.0.0.1:${port}`;
    response.json({
      success: true,
      data: {
        mode: 'local_server',
        port,
        urls,
        primary_url: primaryUrl,
        qr_payload: primaryUrl,
        max_recommended_users: 5,
      },
    });
  },
};
