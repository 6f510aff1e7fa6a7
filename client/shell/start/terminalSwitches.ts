import { toastService } from '../notifications.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { desktop } from './desktop.ts';

/** Notifies the user when the desktop shell switches to another terminal. */
export const watchTerminalSwitches = () =>
  desktop()?.pos?.onTerminalSwitch?.(({ message }) =>
    toastService.success(currentTexts().t('desktop.terminalSwitched'), message),
  );
