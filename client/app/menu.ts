import { checkUserPermission, isCashier } from '../shell/session/permissions.ts';
import type { SignedInUser } from '../shell/session/session.ts';
import type { TextKey } from '../shell/texts/translator.ts';

/** A screen inside the page frame. */
interface ScreenEntry {
  path: string;
  /** The resource that the user must be allowed to read. */
  resource: string;
  /** Part of the document title; without it the title is "POS". */
  title?: string;
}

interface MenuEntry extends ScreenEntry {
  text: TextKey;
  isForCashiers?: boolean;
  /** True if the screen is never the landing page. */
  isNoLanding?: boolean;
}

const entry = (path: string, text: TextKey, resource: string, more?: Partial<MenuEntry>): MenuEntry => ({
  path,
  text,
  resource,
  ...more,
});
const FOR_CASHIERS = { isForCashiers: true };

/** The groups of the main menu. The first entry that the user may open is the landing page. */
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

/** Screens outside the menu that have a title or a permission of their own. */
const SCREENS_OUTSIDE_MENU: readonly ScreenEntry[] = [
  { path: '/profile', resource: 'profile', title: 'Profile' },
  { path: '/activities', resource: 'activities', title: 'Activities' },
  { path: '/manage-connections', resource: 'settings.additionalSettings' },
  {
    path: '/reports/critical-stock-levels',
    resource: 'reports',
    title: 'Critical Stock Levels by Location',
  },
];
const ALL_ENTRIES = [...MENU.flat(), ...SCREENS_OUTSIDE_MENU];

export const titleOf = (path: string) => ALL_ENTRIES.find(entry => entry.path === path)?.title;

/** The resource of a path. Paths below a screen need the same permission as the screen. */
export const resourceOf = (path: string) => ALL_ENTRIES.find(entry => path.startsWith(entry.path))?.resource;

const isShown = (user: SignedInUser) => (screen: MenuEntry) =>
  (screen.isForCashiers || !isCashier(user)) && checkUserPermission(user, screen.resource, 'read');

/** The menu entries that the user may open, without empty groups. */
export const menuOf = (user: SignedInUser) =>
  MENU.map(group => group.filter(isShown(user))).filter(group => group.length > 0);

/** Landing page after sign-in. A user without one cannot sign in. */
export const getFirstAccessiblePath = (user: SignedInUser): string | undefined =>
  MENU.flat()
    .filter(({ isNoLanding }) => !isNoLanding)
    .find(isShown(user))?.path;
