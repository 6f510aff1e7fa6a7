import { toastService } from '../notifications.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { desktop } from './desktop.ts';

/** Says whenever the desktop shell shows another terminal. */
export const watchTerminalSwitches = () =>
  desktop()?.pos?.onTerminalSwitch?.(({ message }) =>
    toastService.success(currentTexts().t('desktop.terminalSwitched'), message),
  );
