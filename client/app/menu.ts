import { checkUserPermission, isCashier } from '../shell/session/permissions.ts';
import type { SignedInUser } from '../shell/session/session.ts';
import type { TextKey } from '../shell/texts/translator.ts';

/** A screen inside the frame. */
interface Place {
  path: string;
  /** What its visitors have to be allowed to read. */
  resource: string;
  /** What its window is called. */
  title?: string;
}

interface MenuEntry extends Place {
  text: TextKey;
  isForCashiers?: boolean;
  /** Nobody begins here. */
  isNoLanding?: boolean;
}

const entry = (path: string, text: TextKey, resource: string, more?: Partial<MenuEntry>): MenuEntry => ({
  path,
  text,
  resource,
  ...more,
});
const FOR_CASHIERS = { isForCashiers: true };

/** In the order in which people look for a place to begin. */
const MENU: readonly (readonly MenuEntry[])[] = [
  [
    entry('/dashboard', 'navigation.dashboard', 'dashboard', { title: 'Dashboard' }),
    entry('/pos-terminals', 'navigation.posTerminals', 'posTerminals', FOR_CASHIERS),
    entry('/pos-orders', 'navigation.posOrders', 'posOrders', { ...FOR_CASHIERS, title: 'POS Orders' }),
    entry('/quotations', 'navigation.quotations', 'quotations', FOR_CASHIERS),
    entry('/credit-accounts', 'navigation.creditAccounts', 'posOrders', {
      ...FOR_CASHIERS,
      isNoLanding: true,
    }),
  ],
  [
    entry('/products', 'navigation.products', 'products', { title: 'Products' }),
    entry('/measurement-units', 'navigation.measurementUnits', 'products'),
    entry('/categories', 'navigation.categories', 'categories', { title: 'Categories' }),
  ],
  [
    entry('/clients', 'navigation.clients', 'clients'),
    entry('/suppliers', 'navigation.suppliers', 'suppliers', { title: 'Suppliers' }),
    entry('/locations', 'navigation.locations', 'locations', { title: 'Locations' }),
  ],
  [
    entry('/stock-movements', 'navigation.stockMovement', 'stockMovement', {
      ...FOR_CASHIERS,
      title: 'Stock Movements',
    }),
    entry('/operational-cash', 'navigation.operationalCash', 'posOperationalCycles', FOR_CASHIERS),
    entry('/reserved_quantity', 'navigation.reservedQuantity', 'reservedQuantity'),
    entry('/inventory-overview', 'navigation.inventoryOverview', 'reservedQuantity', {
      title: 'Inventory Overview',
    }),
  ],
  [
    entry('/payment-methods', 'navigation.paymentMethods', 'paymentMethods'),
    entry(
      '/organization-settings/gestionar-conexiones',
      'navigation.connections',
      'settings.additionalSettings',
      { title: 'Gestionar conexiones' },
    ),
  ],
  [
    entry('/reports', 'navigation.reports', 'reports', { title: 'Reports' }),
    entry('/ai-reports', 'navigation.aiReports', 'aiReports'),
  ],
  [
    entry('/users', 'navigation.users', 'users', { title: 'Users' }),
    entry('/roles', 'navigation.roles', 'roles', { title: 'Roles' }),
  ],
  [
    entry('/organization-settings', 'navigation.settings', 'settings.additionalSettings', {
      title: 'Organization Settings',
    }),
  ],
];

/** Reached from elsewhere, and with rights or names of their own. */
const BESIDE_MENU: readonly Place[] = [
  { path: '/profile', resource: 'profile', title: 'Profile' },
  { path: '/activities', resource: 'activities', title: 'Activities' },
  { path: '/manage-connections', resource: 'settings.additionalSettings' },
  {
    path: '/reports/critical-stock-levels',
    resource: 'reports',
    title: 'Critical Stock Levels by Location',
  },
];
const PLACES = [...MENU.flat(), ...BESIDE_MENU];

export const titleOf = (path: string) => PLACES.find(place => place.path === path)?.title;

/** What lies below a screen asks for the same right. */
export const resourceOf = (path: string) => PLACES.find(place => path.startsWith(place.path))?.resource;

const isShown = (user: SignedInUser) => (screen: MenuEntry) =>
  (screen.isForCashiers || !isCashier(user)) && checkUserPermission(user, screen.resource, 'read');

/** The menu as the user sees it, without groups that have nothing for the user. */
export const menuOf = (user: SignedInUser) =>
  MENU.map(group => group.filter(isShown(user))).filter(group => group.length > 0);

/** Where the user begins. Without such a place there is nothing to sign in for. */
export const getFirstAccessiblePath = (user: SignedInUser): string | undefined =>
  MENU.flat()
    .filter(({ isNoLanding }) => !isNoLanding)
    .find(isShown(user))?.path;
