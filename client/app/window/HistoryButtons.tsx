import { ArrowLeft, ArrowRight, LoaderCircle, RotateCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { WindowHistory } from '../../shell/start/desktop.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { useShellState } from './useShellState.ts';

/** Back, forward and anew, as in a browser. */
export function HistoryButtons({ history }: { history: WindowHistory }) {
  const { t } = useTexts();
  const [{ canGoBack, canGoForward }, ask] = useShellState(history, {
    canGoBack: false,
    canGoForward: false,
  });
  const { isReloading, reload } = useReload(history);
  const go = (move: 'back' | 'forward') => history[move]?.().then(ask, console.warn);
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

const RELOAD = 'lumidora-desktop-reload';
/** The sign is in sight before the page goes, and for a moment after the new one is there. */
const BEFORE = 260;
const AFTER = 820;

function useReload(history: WindowHistory) {
  const [isReloading, setReloading] = useState(() => sessionStorage.getItem(RELOAD) === '1');
  useEffect(() => {
    if (!sessionStorage.getItem(RELOAD)) return;
    sessionStorage.removeItem(RELOAD);
    const timer = setTimeout(() => setReloading(false), AFTER);
    return () => clearTimeout(timer);
  }, []);
  const reload = () => {
    sessionStorage.setItem(RELOAD, '1');
    setReloading(true);
    setTimeout(() => history.reload?.(), BEFORE);
  };
  return { isReloading, reload };
}
