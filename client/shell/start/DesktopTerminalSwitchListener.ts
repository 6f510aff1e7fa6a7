import { useEffect } from 'react';
import { toastService } from '../notifications.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { desktop } from './desktop.ts';

/** Says that the desktop shell shows another terminal now. */
export function DesktopTerminalSwitchListener() {
  useEffect(
    () =>
      desktop()?.pos?.onTerminalSwitch?.(({ message }) =>
        toastService.success(currentTexts().t('desktop.terminalSwitched'), message),
      ),
    [],
  );
  return null;
}
