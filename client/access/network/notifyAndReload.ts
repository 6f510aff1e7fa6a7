import { toastService } from '../../shell/notifications.ts';

const NOTIFICATION_READING_MS = 1000;

/**
 * Shows a notification, then loads a page: a change of the server takes effect there. The delay leaves time to read,
 * because the new page does not show the notification.
 */
export function notifyAndReload(path: string, title: string, note: string) {
  toastService.success(title, note);
  setTimeout(() => location.assign(path), NOTIFICATION_READING_MS);
}
