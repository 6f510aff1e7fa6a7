/*
 * Lays out the signed-in page as a header, the sidebar, a strip of notices and an Outlet, into
 * which AuthenticatedRoutes renders the current screen. Because this is the parent route of those
 * screens, the frame and its state stay while the user moves between them. The sale screens have
 * routes outside it and appear without the header and menu.
 */
import { LogOut, Menu } from 'lucide-react';
import { useState } from 'react';
import { Outlet, useNavigate } from 'react-router';
import { forAccount } from '../../operations/openSaleScreen.ts';
import { useManualSteps } from '../../pos/useManualSteps.ts';
import { LanguageSwitcher } from '../../shell/LanguageSwitcher.tsx';
import { OutboxNotice } from '../../shell/outbox/OutboxNotice.tsx';
import { OutdatedNotice } from '../../shell/records/OutdatedNotice.tsx';
import { usePermissions } from '../../shell/session/permissions.ts';
import { logout, useSession } from '../../shell/session/session.ts';
import { isLocalServerMode } from '../../shell/start/device.ts';
import { isAndroidPage, ReloadButton } from '../../shell/start/ReloadButton.tsx';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { SellButton } from './SellButton.tsx';
import { ServerButton } from './ServerButton.tsx';
import { Sidebar } from './Sidebar.tsx';
import './frame.css';

/** Page frame with header and menu, around every screen except those of a sale. */
export function AppLayout() {
  const { t } = useTexts();
  const navigate = useNavigate();
  // Kept here because the header button and the Sidebar are siblings. The button only sets it to
  // true; closing is left to the Sidebar, which gets the setter.
  const [isMenuOpen, setMenuOpen] = useState(false);
  const { hasPermission } = usePermissions();
  const user = useSession()?.user;
  // Either permission is enough. The flag decides two things: whether the sell button appears, and
  // whether OutboxNotice gets an onShow handler. With neither permission the handler is undefined,
  // so the notice is given no way to the sale screen of an entry's terminal.
  const maySell = hasPermission('posOrders', 'read') || hasPermission('posTerminals', 'read');
  return (
    <div className="frame">
      <header className="frame-header">
        <IconButton
          className="narrow-only"
          icon={Menu}
          label={t('layout.openMenu')}
          aria-expanded={isMenuOpen}
          onClick={() => setMenuOpen(true)}
        />
        <p className="place">
          <span className="not-phone">{t('layout.pointOfSale')}</span>
        </p>
        {isAndroidPage() && isLocalServerMode() && <ServerButton />}
        <ReloadButton />
        {maySell && <SellButton />}
        <LanguageSwitcher />
        <p className="note greeting one-line not-phone">
          {t('layout.welcomeUser', { name: user?.full_name })}
        </p>
        <Button kind="quiet" icon={LogOut} aria-label={t('auth.logout')} onClick={logout}>
          <span className="wide-only">{t('auth.logout')}</span>
        </Button>
      </header>
      <Sidebar isOpen={isMenuOpen} setOpen={setMenuOpen} />
      <main>
        <div className="standing">
          <OutdatedNotice />
          <OutboxNotice
            manualStepsOf={useManualSteps()}
            onShow={
              maySell
                ? ({ id, terminalId }) => navigate(`/pos-sale/${terminalId}`, forAccount(id))
                : undefined
            }
          />
        </div>
        <Outlet />
      </main>
    </div>
  );
}
