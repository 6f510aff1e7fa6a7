/*
 * Draws the main menu from the groups that menuOf allows for the signed-in user, and takes each
 * entry's icon from SCREENS. Whether the overlay is open is the parent's state: the backdrop, the
 * close button, the links, Escape and a focus that leaves all ask for closing through setOpen. One
 * effect keeps the current entry in view, and another moves the focus and listens on the document
 * while the overlay is open.
 */
import { CircleUserRound, LogOut, Package, Sparkles, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { NavLink, useLocation } from 'react-router';
import icon from '../../../public/icon.svg';
import { useSettings } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { logout, useSession } from '../../shell/session/session.ts';
import { getClientVersion } from '../../shell/start/appVersion.ts';
import { pictureAddress } from '../../shell/start/device.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { classes } from '../../shell/ui/classes.ts';
import { menuOf } from '../menu.ts';
import { SCREENS } from '../screens.ts';
import '../../shell/ui/dialog.css';

interface SidebarProps {
  /** True while the menu covers a narrow window. */
  isOpen: boolean;
  /**
   * Must keep its identity between renders, as a state setter does. The focus effect depends on
   * it, so a new function on each render would send the focus to the opener and back to the menu
   * every time.
   */
  setOpen: (isOpen: boolean) => void;
}

/** Main menu. In a narrow window it opens as an overlay. */
export function Sidebar({ isOpen, setOpen }: SidebarProps) {
  const { t } = useTexts();
  const user = useSession()?.user;
  const { hasPermission } = usePermissions();
  const { pathname } = useLocation();
  const menu = useRef<HTMLElement>(null);
  const onClose = () => setOpen(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the marked entry follows the path
  useEffect(() => {
    // Finds the entry that NavLink marks as current. With "nearest", an entry that is already
    // visible does not move. The profile link lies outside the nav, so on that page nothing is
    // found and nothing scrolls.
    menu.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' });
  }, [pathname]);

  useEffect(() => {
    if (!isOpen) return;
    // Read before the focus moves to the menu, so that the cleanup can give it back to the control
    // that had it.
    const opener = document.activeElement as HTMLElement;
    menu.current?.focus();
    const closeOnEscape = ({ key }: KeyboardEvent) => key === 'Escape' && setOpen(false);
    // The controls behind the overlay cannot be seen, and one of them signs the user out.
    const closeOnLeaving = ({ target }: FocusEvent) =>
      (target as Element).closest('.sidebar, .backdrop') || setOpen(false);
    document.addEventListener('keydown', closeOnEscape);
    // The backdrop counts as inside, so pressing it closes the menu through its own click handler.
    document.addEventListener('focusin', closeOnLeaving);
    return () => {
      // Both listeners go before the opener gets the focus: it can lie outside the sidebar, and
      // closeOnLeaving would react to it.
      document.removeEventListener('keydown', closeOnEscape);
      document.removeEventListener('focusin', closeOnLeaving);
      opener.focus();
    };
  }, [isOpen, setOpen]);

  return (
    <>
      {isOpen && (
        <button type="button" className="backdrop narrow-only" tabIndex={-1} aria-hidden onClick={onClose} />
      )}
      <aside className={classes('sidebar', isOpen && 'open')}>
        <div className="logo">
          <Logo />
          <IconButton className="narrow-only" icon={X} label={t('layout.closeMenu')} onClick={onClose} />
        </div>
        <nav ref={menu} tabIndex={-1}>
          {user &&
            menuOf(user).map(group => (
              <ul key={group[0]?.path}>
                {group.map(({ path, text }) => {
                  const Icon = SCREENS[path]?.icon ?? Package;
                  const isAiReports = path === '/ai-reports';
                  // Without "end", a link would also be current on the paths below it: at
                  // /organization-settings/gestionar-conexiones, the entry /organization-settings
                  // would be marked too, and the effect above would scroll to the first marked
                  // one.
                  return (
                    <li key={path}>
                      <NavLink to={path} end onClick={onClose} className={classes(isAiReports && 'clever')}>
                        <Icon aria-hidden />
                        <span className="one-line">{t(text)}</span>
                        {isAiReports && <Sparkles aria-hidden className="small" />}
                      </NavLink>
                    </li>
                  );
                })}
              </ul>
            ))}
        </nav>
        <footer>
          {hasPermission('profile', 'read') && (
            <NavLink to="/profile" onClick={onClose}>
              <CircleUserRound aria-hidden />
              <span className="one-line">{t('auth.profile')}</span>
            </NavLink>
          )}
          <button type="button" onClick={logout}>
            <LogOut aria-hidden />
            {t('auth.logout')}
          </button>
          <small className="small-print">Vantiro v{getClientVersion()}</small>
        </footer>
      </aside>
    </>
  );
}

/** The company's logo, or that of Vantiro if there is none or it cannot be loaded. */
function Logo() {
  const { t } = useTexts();
  const { name, logo } = useSettings();
  const [brokenAddress, setBrokenAddress] = useState<string>();
  const address = pictureAddress(logo);
  // The failed address is remembered instead of a flag, so a changed logo is tried again: after
  // a.png fails, the fallback shows, but b.png differs from the remembered address and is loaded.
  if (address && address !== brokenAddress) {
    return <img src={address} alt={t('layout.logo', { name })} onError={() => setBrokenAddress(address)} />;
  }
  return (
    <span className="vantiro">
      <img src={icon} alt="" />
      Vantiro
    </span>
  );
}
