import { toastService } from '../../shell/notifications.ts';

const NOTIFICATION_READING_MS = 1000;

/**
 * Shows a notification, then loads a page, because the address of the server is read only when a page loads. The delay
 * leaves time to read the notification, which the new page does not show.
 */
export function notifyAndReload(path: string, title: string, note: string) {
  toastService.success(title, note);
  setTimeout(() => location.assign(path), NOTIFICATION_READING_MS);
}
