/*
 * Derives the window title from the path: the order edit pattern is tried first, then the fixed
 * table, then titleOf. The effect runs again whenever the path changes.
 */
import { useEffect } from 'react';
import { matchPath, useLocation } from 'react-router';
import { titleOf } from './menu.ts';

const DOORS: Record<string, string> = { '/': 'Login', '/login': 'Login', '/register': 'Register' };

/** Names the window after its screen. */
export function usePageTitle() {
  const { pathname } = useLocation();
  useEffect(() => {
    const isChange = matchPath('/pos-orders/edit/:id', pathname);
    const title = isChange ? 'Edit POS Order' : (DOORS[pathname] ?? titleOf(pathname));
    document.title = title ? `${title} - POS` : 'POS';
  }, [pathname]);
}
