/*
 * Sets the document title from the path, trying the order edit pattern, then the public paths,
 * then titleOf. Where none gives a title, it is plain 'POS'.
 */
import { useEffect } from 'react';
import { matchPath, useLocation } from 'react-router';
import { titleOf } from './menu.ts';

const PUBLIC_TITLES: Record<string, string> = { '/': 'Login', '/login': 'Login', '/register': 'Register' };

/** Sets the document title of the current screen. */
export function usePageTitle() {
  const { pathname } = useLocation();
  useEffect(() => {
    const isSaleEdit = matchPath('/pos-orders/edit/:id', pathname);
    const title = isSaleEdit ? 'Edit POS Order' : (PUBLIC_TITLES[pathname] ?? titleOf(pathname));
    document.title = title ? `${title} - POS` : 'POS';
  }, [pathname]);
}
