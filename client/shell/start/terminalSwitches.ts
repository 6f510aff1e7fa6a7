import { toastService } from '../notifications.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { getDesktopBridge } from './desktopBridge.ts';

/** Notifies the user when the desktop shell switches to another terminal. */
export const watchTerminalSwitches = () =>
  getDesktopBridge()?.pos?.onTerminalSwitch?.(({ message }) =>
    toastService.success(currentTexts().t('desktop.terminalSwitched'), message),
  );
