import { checkUserPermission, isCashier } from '../shell/session/permissions.ts';
import type { SignedInUser } from '../shell/session/session.ts';
import type { TextKey } from '../shell/texts/translator.ts';

/** A screen of the menu, in the order in which people look for a place to begin. */
interface MenuEntry {
  path: string;
  text: TextKey;
  resource: string;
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

export const MENU: readonly (readonly MenuEntry[])[] = [
  [
    entry('/dashboard', 'navigation.dashboard', 'dashboard'),
    entry('/pos-terminals', 'navigation.posTerminals', 'posTerminals', FOR_CASHIERS),
    entry('/pos-orders', 'navigation.posOrders', 'posOrders', FOR_CASHIERS),
    entry('/quotations', 'navigation.quotations', 'quotations', FOR_CASHIERS),
    entry('/credit-accounts', 'navigation.creditAccounts', 'posOrders', {
      ...FOR_CASHIERS,
      isNoLanding: true,
    }),
  ],
  [
    entry('/products', 'navigation.products', 'products'),
    entry('/measurement-units', 'navigation.measurementUnits', 'products'),
    entry('/categories', 'navigation.categories', 'categories'),
  ],
  [
    entry('/clients', 'navigation.clients', 'clients'),
    entry('/suppliers', 'navigation.suppliers', 'suppliers'),
    entry('/locations', 'navigation.locations', 'locations'),
  ],
  [
    entry('/stock-movements', 'navigation.stockMovement', 'stockMovement', FOR_CASHIERS),
    entry('/operational-cash', 'navigation.operationalCash', 'posOperationalCycles', FOR_CASHIERS),
    entry('/reserved_quantity', 'navigation.reservedQuantity', 'reservedQuantity'),
    entry('/inventory-overview', 'navigation.inventoryOverview', 'reservedQuantity'),
  ],
  [
    entry('/payment-methods', 'navigation.paymentMethods', 'paymentMethods'),
    entry(
      '/organization-settings/gestionar-conexiones',
      'navigation.connections',
      'settings.additionalSettings',
    ),
  ],
  [
    entry('/reports', 'navigation.reports', 'reports'),
    entry('/ai-reports', 'navigation.aiReports', 'aiReports'),
  ],
  [entry('/users', 'navigation.users', 'users'), entry('/roles', 'navigation.roles', 'roles')],
  [entry('/organization-settings', 'navigation.settings', 'settings.additionalSettings')],
];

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
