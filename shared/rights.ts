/** Roles with all permissions. */
export const FULL_ACCESS_ROLE_NAMES: readonly string[] = ['admin', 'maestro', 'superadmin'];

/** Resources of the screens from which a sale starts. */
export const WAY_TO_SELL: readonly string[] = ['posTerminals', 'posOrders'];

/** Resources that the sale screen reads, such as registers, products and clients. */
export const READ_TO_SELL: readonly string[] = [
  ...WAY_TO_SELL,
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

/** Adds implied permissions: users who can create sales can also read the given resources. */
export const withReadingToSell =
  (isGranted: Granted, readToSell: readonly string[]): Granted =>
  (resource, action) =>
    isGranted(resource, action) ||
    (action === 'read' && readToSell.includes(resource) && isGranted('posOrders', 'create'));
