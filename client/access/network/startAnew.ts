import { toastService } from '../../shell/notifications.ts';

const TIME_TO_READ = 1000;

/** Says what has changed of the device. It counts from the next page on, which would take the message with it. */
export function startAnew(path: string, title: string, note: string) {
  toastService.success(title, note);
  setTimeout(() => location.assign(path), TIME_TO_READ);
}
