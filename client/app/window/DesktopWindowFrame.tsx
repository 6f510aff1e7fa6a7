/*
 * Draws a title bar where the desktop bridge offers window controls, and nothing elsewhere. The
 * exported component reads the bridge and hands the controls and the optional navigation to the
 * inner bar, so the inner hooks run only when there are controls. The bar follows the maximized
 * state through useDesktopState, which decides the icon and texts of the middle button, while
 * clicks call the controls directly.
 */
import { Copy, Minus, Monitor, Square, X } from 'lucide-react';
import { useLayoutEffect } from 'react';
import {
  getDesktopBridge,
  type WindowControls,
  type WindowHistory,
} from '../../shell/start/desktopBridge.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { HistoryButtons } from './HistoryButtons.tsx';
import { TitleBarMenu } from './TitleBarMenu.tsx';
import { useDesktopState } from './useDesktopState.ts';
import './window.css';

const PAGE_CLASS = 'lumidora-desktop-frame';

/** Title bar of the desktop app, whose windows have none of their own. */
export default function DesktopWindowFrame() {
  const { windowControls, navigation } = getDesktopBridge() ?? {};
  return windowControls ? <WindowBar controls={windowControls} history={navigation} /> : null;
}

interface WindowBarProps {
  controls: WindowControls;
  history: WindowHistory | undefined;
}

function WindowBar({ controls, history }: WindowBarProps) {
  const { t } = useTexts();
  // False is only the starting value: until the first read or state event arrives, a maximized
  // window shows the button for maximizing.
  const [{ isMaximized }] = useDesktopState(controls, { isMaximized: false });
  // With this class, the page leaves room for the bar.
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the bar and the class appear together and
    // the page does not jump. The cleanup takes the class away with the bar.
    document.body.classList.add(PAGE_CLASS);
    return () => document.body.classList.remove(PAGE_CLASS);
  }, []);
  return (
    <section className="window-bar desktop-window-drag" aria-label={t('desktopWindow.desktop')}>
      <TitleBarMenu />
      {history && <HistoryButtons history={history} />}
      <p className="note">
        <Monitor aria-hidden className="small" />
        {t('desktopWindow.desktop')}
      </p>
      <div className="desktop-window-no-drag">
        <IconButton
          icon={Minus}
          label={t('desktopWindow.minimize')}
          title={t('desktopWindow.minimizeShort')}
          onClick={() => controls.minimize?.()}
        />
        <IconButton
          icon={isMaximized ? Copy : Square}
          label={t(isMaximized ? 'desktopWindow.restore' : 'desktopWindow.maximize')}
          title={t(isMaximized ? 'desktopWindow.restoreShort' : 'desktopWindow.maximizeShort')}
          onClick={() => controls.toggleMaximize?.()}
        />
        <IconButton
          icon={X}
          label={t('desktopWindow.close')}
          title={t('desktopWindow.closeShort')}
          onClick={() => controls.close?.()}
        />
      </div>
    </section>
  );
}
