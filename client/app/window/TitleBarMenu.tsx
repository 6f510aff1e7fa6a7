/*
 * Shows a dropdown of the screens that menuOf returns for the signed-in user, with a divider
 * between groups. Without a user or without groups, it renders nothing. Choosing an item navigates
 * to its path, and the same path finds the item's icon in SCREENS.
 */
import { Menu as MenuIcon, Package, Sparkles } from 'lucide-react';
import { DropdownMenu as Menu } from 'radix-ui';
import { Fragment } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useIsSignedIn, useSession } from '../../shell/session/session.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { menuOf } from '../menu.ts';
import { SCREENS } from '../screens.ts';
import '../../shell/ui/menu.css';

/** Menu in the title bar, with the user's screens. The sale screen has no other menu. */
export function TitleBarMenu() {
  const { t } = useTexts();
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const user = useSession()?.user;
  // useIsSignedIn has to stand first: as a hook, it must run on every render. With the operands
  // swapped, a missing user would skip it and change the order of the hooks.
  const groups = useIsSignedIn() && user ? menuOf(user) : [];
  if (groups.length === 0) return null;
  // At '/', the dashboard item counts as the current one. The comparison further down is exact, so
  // '/reports/selling-report' does not mark '/reports'.
  const currentPath = pathname === '/' ? '/dashboard' : pathname;
  return (
    <Menu.Root modal={false}>
      <Menu.Trigger asChild>
        <IconButton
          className="desktop-window-no-drag"
          icon={MenuIcon}
          label={t('desktopWindow.openMenu')}
          title={t('desktopWindow.menu')}
        />
      </Menu.Trigger>
      <Menu.Content className="menu window-menu desktop-window-no-drag" align="start" collisionPadding={8}>
        <Menu.Label className="head">
          <strong>{t('desktopWindow.menuTitle')}</strong>
          <span className="note">{t('desktopWindow.menuNote')}</span>
        </Menu.Label>
        {groups.map((group, index) => (
          <Fragment key={group[0]?.path}>
            {index > 0 && <Menu.Separator className="divider" />}
            {group.map(({ path, text }) => {
              // Package covers two cases: a path that SCREENS does not have, and an entry without
              // an icon.
              const Icon = SCREENS[path]?.icon ?? Package;
              return (
                <Menu.Item
                  key={path}
                  className="button quiet"
                  aria-current={path === currentPath ? 'page' : undefined}
                  onSelect={() => navigate(path)}
                >
                  <Icon aria-hidden />
                  {t(text)}
                  {path === '/ai-reports' && <Sparkles aria-hidden className="small" />}
                </Menu.Item>
              );
            })}
          </Fragment>
        ))}
      </Menu.Content>
    </Menu.Root>
  );
}
