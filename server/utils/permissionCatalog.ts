/*
 * Holds the catalog of permissions as one constant table and derives from it the types, the
 * permission names and the default rights of a role. A permission is a pair of resource and
 * action, written as one name with a dot between them. The flat list of definitions is computed
 * from the table, and the list of names from that flat list, so a new entry in the table reaches
 * both without further code. Roles with full access get the whole list, while cashiers get a
 * separate table that the compiler checks against the catalog. Nothing here reads or stores the
 * rights of an actual user: the functions depend only on their arguments and on constants.
 */
import { FULL_ACCESS_ROLE_NAMES } from '../../shared/rights.ts';

/** Actions of most resources. */
const CRUD = ['read', 'create', 'update', 'delete'] as const;

/** All permissions, grouped as in the role editor. */
// biome-ignore format: three lines a resource keep the catalog readable as a table
export const PERMISSION_GROUPS = [
  {
    key: 'operations', label: 'Operations',
    description: 'Routes used for daily POS operations and terminals.',
    resources: [
      { resource: 'dashboard', label: 'Dashboard', actions: ['read'],
        description: 'Main dashboard and summary widgets.',
        routes: ['/dashboard', '/api/dashboard'] },
      { resource: 'posTerminals', label: 'POS terminals',
        actions: ['read', 'readAll', 'create', 'update', 'delete'],
        description: 'Terminal list, login, and terminal management.',
        routes: ['/pos-terminals', '/api/pos-terminals', '/api/pos-cash/terminals'] },
      { resource: 'posOrders', label: 'POS orders', actions: CRUD,
        description: 'POS sale workspace and order editing routes.',
        routes: ['/pos-orders', '/pos-sale/:terminalId', '/pos-orders/edit/:id', '/credit-accounts',
                 '/api/pos-sales', '/api/pos-cash/sales', '/api/credit-accounts'] },
      { resource: 'quotations', label: 'Quotations', actions: [...CRUD, 'convert'],
        description: 'Quote creation, editing, and conversion to POS sales.',
        routes: ['/quotations', '/api/quotations'] },
      { resource: 'posRegisters', label: 'POS registers', actions: CRUD,
        description: 'Register management routes in POS cash.',
        routes: ['/api/pos-cash/registers'] },
      { resource: 'posRegisterSessions', label: 'Register sessions', actions: CRUD,
        description: 'Open, close, and inspect register sessions.',
        routes: ['/api/pos-cash/sessions'] },
      { resource: 'posAccounts', label: 'POS accounts', actions: CRUD,
        description: 'POS account management routes.',
        routes: ['/api/pos-cash/accounts'] },
      { resource: 'dashboardPayments', label: 'Dashboard payments', actions: ['read'],
        description: 'Payment method breakdown shown on POS dashboards.',
        routes: ['/api/pos-cash/dashboard/payment-methods'] },
      { resource: 'posCashFunds', label: 'POS cash funds', actions: CRUD,
        description: 'Operational cash funds such as inventory and profit.',
        routes: ['/api/pos-cash/funds', '/api/pos-cash/fund-balances'] },
      { resource: 'posOperationalCycles', label: 'Operational cash cycles',
        actions: ['read', 'create', 'update'],
        description: 'Open, close, edit, and inspect operational cash cycles per POS terminal.',
        routes: ['/operational-cash', '/api/pos-cash/operational-cycles'] },
      { resource: 'posCashBase', label: 'Operational cash base', actions: ['read'],
        description: 'Permission to view the non-accounting opening base of operational cycles.',
        routes: ['/operational-cash', '/api/pos-cash/operational-cycles'] },
      { resource: 'posCashInventoryFund', label: 'Inventory fund', actions: ['read', 'create'],
        description: 'Permission to view and create movements in the inventory reinvestment fund.',
        routes: ['/operational-cash', '/api/pos-cash/funds', '/api/pos-cash/fund-balances',
                 '/api/pos-cash/fund-movements'] },
      { resource: 'posCashProfitFund', label: 'Profit fund', actions: ['read', 'create'],
        description: 'Permission to view and create movements in the profit fund.',
        routes: ['/operational-cash', '/api/pos-cash/funds', '/api/pos-cash/fund-balances',
                 '/api/pos-cash/fund-movements'] },
      { resource: 'posCashMovementCategories', label: 'POS cash movement categories', actions: CRUD,
        description: 'Categories used for operational cash fund movements.',
        routes: ['/api/pos-cash/movement-categories'] },
      { resource: 'posCashFundMovements', label: 'POS cash fund movements', actions: CRUD,
        description: 'Manual income and expense movements assigned to operational funds.',
        routes: ['/operational-cash', '/api/pos-cash/fund-movements'] },
      { resource: 'posCashFundMovementEntries', label: 'POS cash entries', actions: ['create'],
        description: 'Permission to register money entries in operational cash funds.',
        routes: ['/operational-cash', '/api/pos-cash/fund-movements'] },
      { resource: 'posCashFundMovementExits', label: 'POS cash exits', actions: ['create'],
        description: 'Permission to register money exits in operational cash funds.',
        routes: ['/operational-cash', '/api/pos-cash/fund-movements'] },
    ],
  },
  {
    key: 'catalog', label: 'Catalog',
    description: 'Product and reference data management.',
    resources: [
      { resource: 'products', label: 'Products', actions: CRUD,
        description: 'Product list, measurement units, create, edit, delete, and dropdown routes.',
        routes: ['/products', '/measurement-units', '/api/products', '/api/measurement-units'] },
      { resource: 'categories', label: 'Categories', actions: CRUD,
        description: 'Category management routes.',
        routes: ['/categories', '/api/categories'] },
      { resource: 'clients', label: 'Clients', actions: CRUD,
        description: 'Client management routes.',
        routes: ['/clients', '/api/clients'] },
      { resource: 'suppliers', label: 'Suppliers', actions: CRUD,
        description: 'Supplier management routes.',
        routes: ['/suppliers', '/api/suppliers'] },
      { resource: 'locations', label: 'Locations', actions: CRUD,
        description: 'Warehouse and location routes.',
        routes: ['/locations', '/api/locations'] },
      { resource: 'paymentMethods', label: 'Payment methods', actions: CRUD,
        description: 'Payment method configuration and dropdown routes.',
        routes: ['/payment-methods', '/api/payment-methods'] },
      { resource: 'company', label: 'Organization company', actions: ['read', 'update'],
        description: 'Company profile routes used by organization settings.',
        routes: ['/api/companies'] },
      { resource: 'files', label: 'Files', actions: ['create', 'read', 'delete'],
        description: 'File upload, fetch, and delete routes.',
        routes: ['/api/files'] },
      { resource: 'productPresentations', label: 'Product presentations', actions: CRUD,
        description: 'Product presentation CRUD routes.',
        routes: ['/api/product-presentations'] },
      { resource: 'checklistTemplates', label: 'Checklist templates', actions: CRUD,
        description: 'Checklist template configuration routes for administrators.',
        routes: ['/checklists/templates', '/api/checklist-templates'] },
      { resource: 'checklistSubmissions', label: 'Checklist responses', actions: ['read', 'create', 'update'],
        description: 'Checklist response routes for operators and field users.',
        routes: ['/checklists/respond', '/api/checklist-submissions'] },
    ],
  },
  {
    key: 'inventory', label: 'Inventory',
    description: 'Stock, reserved quantities, and movement routes.',
    resources: [
      { resource: 'stockMovement', label: 'Stock movements', actions: CRUD,
        description: 'Movement listing, creation, and inventory checks.',
        routes: ['/stock-movements', '/api/stockMovements'] },
      { resource: 'stockMovementAdjustment', label: 'Stock movement adjustments', actions: ['create'],
        description: 'Permission to create adjustment-only stock movements.',
        routes: ['/stock-movements', '/api/stockMovements'] },
      { resource: 'reservedQuantity', label: 'Reserved quantity', actions: ['read', 'update'],
        description: 'Reserved quantity overview and persistence routes.',
        routes: ['/inventory-overview', '/reserved_quantity', '/api/reserved-quantities'] },
    ],
  },
  {
    key: 'analytics', label: 'Analytics',
    description: 'Reports and operational insights.',
    resources: [
      { resource: 'reports', label: 'Reports', actions: ['read', 'export'],
        description: 'Traditional reports and their charts.',
        routes: ['/reports', '/api/reports'] },
      { resource: 'aiReports', label: 'AI reports', actions: ['read'],
        description: 'Forecasting and AI analytics routes.',
        routes: ['/ai-reports', '/api/forecast', '/api/price-optimization', '/api/cross-sell',
                 '/api/stockout-impact', '/api/product-performance', '/api/slow-moving'] },
      { resource: 'activities', label: 'Activities', actions: ['read'],
        description: 'Activity timeline and filter routes.',
        routes: ['/activities', '/api/activities'] },
      { resource: 'domainEventTraces', label: 'Domain event traces', actions: ['read'],
        description: 'Domain event trace inspection routes.',
        routes: ['/api/domain-event-traces'] },
    ],
  },
  {
    key: 'administration', label: 'Administration',
    description: 'Users, roles, profiles, and settings.',
    resources: [
      { resource: 'users', label: 'Users', actions: CRUD,
        description: 'User management routes.',
        routes: ['/users', '/api/users'] },
      { resource: 'roles', label: 'Roles', actions: CRUD,
        description: 'Role management routes and permission editor.',
        routes: ['/roles', '/api/roles'] },
      { resource: 'profile', label: 'Profile', actions: ['read', 'update'],
        description: 'User profile and password routes.',
        routes: ['/profile', '/api/auth/profile', '/api/auth/change-password', '/api/auth/refresh'] },
      { resource: 'settings.organizationSettings', label: 'Organization settings',
        actions: ['read', 'update'],
        description: 'Organization-level settings page and update routes.',
        routes: ['/organization-settings', '/api/settings'] },
      { resource: 'settings.additionalSettings', label: 'Additional settings', actions: ['read', 'update'],
        description: 'Key-value settings routes for advanced configuration.',
        routes: ['/organization-settings', '/api/settings'] },
    ],
  },
] as const;

/**
 * Union of the entries of all groups, each with its literal texts. This relies on `as const` at
 * the end of the catalog and on `CRUD`: without it, `resource` would widen to `string`, and the
 * two types below would accept any text.
 */
type ResourceEntry = (typeof PERMISSION_GROUPS)[number]['resources'][number];
export type Resource = ResourceEntry['resource'];
/**
 * The actions that the catalog lists for one resource: `ActionOf<'dashboard'>` is only `'read'`,
 * while `ActionOf<'quotations'>` is the four of `CRUD` or `'convert'`. With a union of resources
 * as `R`, it gives the actions of all of them together, so a precise check needs one resource at a
 * time, as in the mapped type of `CASHIER_DEFAULTS`.
 */
export type ActionOf<R extends Resource> = Extract<ResourceEntry, { resource: R }>['actions'][number];

/**
 * Display texts by action. `flattenPermissionDefinitions` looks up each action of the catalog
 * here, so a new kind of action needs a label too. Labels are not unique, as `read` and `view`
 * share one; tell permissions apart by their names, not by these texts.
 */
export const ACTION_LABELS = {
  read: 'View',
  readAll: 'View all',
  create: 'Create',
  update: 'Update',
  delete: 'Delete',
  export: 'Export',
  view: 'View',
  cancel: 'Cancel',
  close: 'Close',
  convert: 'Convert',
} as const;

/**
 * Rights that a cashier starts with. The type ties each key to the catalog: an unknown resource,
 * or an action that the catalog does not list for that resource, does not compile, for example
 * `dashboard: ['create']`. A resource may be left out, which gives cashiers no permission for it,
 * as with `quotations`. A permission added to the catalog therefore does not reach cashiers until
 * it is entered here as well. The compiler does not notice an action listed twice, which would
 * give the same name twice.
 */
const CASHIER_DEFAULTS: { [R in Resource]?: readonly ActionOf<R>[] } = {
  dashboard: ['read'],
  posTerminals: ['read'],
  posOrders: ['read', 'create', 'update'],
  paymentMethods: ['read'],
  company: ['read'],
  products: ['read'],
  productPresentations: ['read'],
  stockMovement: ['read'],
  stockMovementAdjustment: ['create'],
  categories: ['read'],
  locations: ['read'],
  clients: ['create', 'read'],
  profile: ['read', 'update'],
  posRegisters: ['read'],
  posRegisterSessions: ['read', 'create', 'update'],
  posAccounts: ['read', 'create', 'update'],
  posCashFunds: ['read'],
  posCashMovementCategories: ['read'],
  posOperationalCycles: ['read', 'create', 'update'],
  posCashBase: ['read'],
  posCashInventoryFund: ['read'],
  posCashProfitFund: ['read'],
  posCashFundMovements: ['read'],
  dashboardPayments: ['read'],
};

/** Normalizes the names of roles and permissions for comparison. */
export function normalizeName(name: unknown): string {
  // Null and undefined become an empty text instead of "null" or "undefined", which could pass for
  // names. " Cashier " becomes "cashier", but spaces inside a name stay. Both sides of a
  // comparison need this form, since permission names contain capitals, as in
  // "posTerminals.readAll".
  return String(name ?? '')
    .trim()
    .toLowerCase();
}

/**
 * Joins the two parts into the name that identifies a permission. `splitPermissionName` takes it
 * apart again, which works as long as the action has no dot; the resource may have some. Renaming
 * a resource or an action in the catalog changes this name, so a copy of the old name kept
 * elsewhere no longer matches.
 */
export function buildPermissionName(resource: string, action: string): string {
  return `${resource}.${action}`;
}

/** Splits at the last dot, because resource names may contain dots. */
export function splitPermissionName(name?: string | null) {
  // A missing name is treated like an empty one and gives two empty parts, so callers get an
  // object in every case. Only the outer white space is removed; capitals stay as they are.
  const text = (name ?? '').trim();
  const dot = text.lastIndexOf('.');
  // Without a dot, the whole text counts as the resource. The empty action marks it as incomplete,
  // because no action in the catalog is empty.
  if (dot < 0) return { resource: text, action: '' };
  // For "settings.organizationSettings.read", the last dot is at index 29, which gives
  // "settings.organizationSettings" and "read". Splitting at the first dot would give the resource
  // "settings", which the catalog does not have.
  return { resource: text.slice(0, dot), action: text.slice(dot + 1) };
}

/** One definition for each action of each resource, in the order of the catalog. */
export function flattenPermissionDefinitions() {
  // Goes through groups, then resources, then actions, so the list begins with "dashboard.read",
  // "posTerminals.read" and "posTerminals.readAll". Texts of the group and the resource are
  // repeated in each definition, so that it can be used without the catalog. The objects are new
  // on each call, but `routes` is the array of the catalog itself and must not be changed. A route
  // does not identify a permission: "/operational-cash", for example, belongs to several
  // resources.
  return PERMISSION_GROUPS.flatMap(group =>
    group.resources.flatMap(({ resource, label, description, routes, actions }) =>
      actions.map(action => ({
        name: buildPermissionName(resource, action),
        resource,
        action,
        groupKey: group.key,
        groupLabel: group.label,
        groupDescription: group.description,
        resourceLabel: label,
        description,
        routes,
        actionLabel: ACTION_LABELS[action],
      })),
    ),
  );
}

/**
 * Names in catalog order, without duplicates as long as each resource occurs once in the catalog
 * and lists each action once. The list is built anew on each call, so a caller may change its
 * copy.
 */
export function getAllPermissionNames(): string[] {
  return flattenPermissionDefinitions().map(({ name }) => name);
}

/** Default permissions of a role, until an administrator changes them. */
export function getRoleDefaultPermissionNames(roleName: string): string[] {
  // Makes the comparisons below independent of capitals and outer spaces. They match only names
  // that are themselves in lower case, which applies to the entries of `FULL_ACCESS_ROLE_NAMES`
  // too.
  const name = normalizeName(roleName);
  // Comes from the whole catalog instead of a list of its own, so these roles include new
  // permissions without a change here.
  if (FULL_ACCESS_ROLE_NAMES.includes(name)) return getAllPermissionNames();
  // Any other role, including one with an empty or unknown name, starts without permissions
  // instead of causing an error. Its rights have to be granted explicitly.
  if (name !== 'cashier') return [];
  // Turns the table into names: `clients: ['create', 'read']` becomes "clients.create" and
  // "clients.read". The order is that of the table of defaults, not of the catalog, so the result
  // should be treated as a set.
  return Object.entries(CASHIER_DEFAULTS).flatMap(([resource, actions]) =>
    actions.map(action => buildPermissionName(resource, action)),
  );
}
