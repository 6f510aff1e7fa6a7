import { useEffect } from 'react';
import { matchPath, useLocation } from 'react-router';

const TITLES: Record<string, string> = {
  '/': 'Login',
  '/login': 'Login',
  '/register': 'Register',
  '/dashboard': 'Dashboard',
  '/users': 'Users',
  '/roles': 'Roles',
  '/locations': 'Locations',
  '/suppliers': 'Suppliers',
  '/categories': 'Categories',
  '/products': 'Products',
  '/stock-movements': 'Stock Movements',
  '/pos-orders': 'POS Orders',
  '/activities': 'Activities',
  '/reports': 'Reports',
  '/reports/critical-stock-levels': 'Critical Stock Levels by Location',
  '/profile': 'Profile',
  '/organization-settings': 'Organization Settings',
  '/organization-settings/gestionar-conexiones': 'Gestionar conexiones',
  '/inventory-overview': 'Inventory Overview',
};

/** Names the window after its screen. */
export function usePageTitle() {
  const { pathname } = useLocation();
  useEffect(() => {
    const title = matchPath('/pos-orders/edit/:id', pathname) ? 'Edit POS Order' : TITLES[pathname];
    document.title = title ? `${title} - POS` : 'POS';
  }, [pathname]);
}
