/*
 * Offers back, forward and reload for the desktop window. useDesktopState tells which directions
 * are possible, and both buttons stay disabled until it does. A reload spans two pages: the old
 * one sets a flag in sessionStorage and shows the indicator, and the new one finds the flag, goes
 * on showing the indicator for a moment and then hides it.
 */
import { ArrowLeft, ArrowRight, LoaderCircle, RotateCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { WindowHistory } from '../../shell/start/desktopBridge.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { useDesktopState } from './useDesktopState.ts';

/** Back, forward and reload, as in a browser. */
export function HistoryButtons({ history }: { history: WindowHistory }) {
  const { t } = useTexts();
  const [{ canGoBack, canGoForward }, readState] = useDesktopState(history, {
    canGoBack: false,
    canGoForward: false,
  });
  const { isReloading, reload } = useReload(history);
  // Reads the state again after a successful move, so the buttons fit the new position even if no
  // state event comes. A failed move is logged and leaves them as they are.
  const go = (move: 'back' | 'forward') => history[move]?.().then(readState, console.warn);
  return (
    <div className="desktop-window-no-drag">
      <IconButton
        icon={ArrowLeft}
        label={t('desktopWindow.back')}
        disabled={!canGoBack}
        onClick={() => go('back')}
      />
      <IconButton
        icon={ArrowRight}
        label={t('desktopWindow.forward')}
        disabled={!canGoForward}
        onClick={() => go('forward')}
      />
      <IconButton
        icon={RotateCw}
        label={t('desktopWindow.reload')}
        title={t('desktopWindow.reloadShort')}
        onClick={reload}
      />
      {isReloading && (
        <div className="window-reload" role="status">
          <LoaderCircle aria-hidden className="large spinner" />
          {t('desktopWindow.reloading')}
          <progress aria-hidden />
        </div>
      )}
    </div>
  );
}

const RELOAD_KEY = 'lumidora-desktop-reload';
/** How long the reload indicator is shown before the page is left, and on the new page. */
const SHOWN_BEFORE_MS = 260;
const SHOWN_AFTER_MS = 820;

function useReload(history: WindowHistory) {
  // Read in the initializer, so the indicator is there from the first render of the new page,
  // before the effect below removes the flag.
  const [isReloading, setReloading] = useState(() => sessionStorage.getItem(RELOAD_KEY) === '1');
  useEffect(() => {
    if (!sessionStorage.getItem(RELOAD_KEY)) return;
    sessionStorage.removeItem(RELOAD_KEY);
    const timer = setTimeout(() => setReloading(false), SHOWN_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  const reload = () => {
    sessionStorage.setItem(RELOAD_KEY, '1');
    setReloading(true);
    // The wait gives the indicator time to be painted before the page goes.
    setTimeout(() => history.reload?.(), SHOWN_BEFORE_MS);
  };
  return { isReloading, reload };
}
