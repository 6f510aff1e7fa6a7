/** Roles with all permissions. */
export const FULL_ACCESS_ROLE_NAMES: readonly string[] = ['admin', 'maestro', 'superadmin'];

/** Resources of the screens from which a sale starts. */
export const SALE_SCREEN_RESOURCES: readonly string[] = ['posTerminals', 'posOrders'];

/** Resources that the sale screen reads, such as registers, products and clients. */
export const SALE_READ_RESOURCES: readonly string[] = [
  ...SALE_SCREEN_RESOURCES,
  'posRegisters',
  'posRegisterSessions',
  'products',
  'productPresentations',
  'clients',
  'paymentMethods',
  'locations',
  'company',
];

type Granted = (resource: string, action: string) => boolean;

/** Adds implied permissions: users who can create or change sales can also read the given resources. */
export const withImpliedReadRights =
  (isGranted: Granted, readToSell: readonly string[]): Granted =>
  (resource, action) =>
    isGranted(resource, action) ||
    (action === 'read' &&
      readToSell.includes(resource) &&
      (isGranted('posOrders', 'create') || isGranted('posOrders', 'update')));
