/** The roles that hold every permission. */
export const FULL_ACCESS_ROLE_NAMES: readonly string[] = ['admin', 'maestro', 'superadmin'];

/** The screens that lead to a sale. */
export const WAY_TO_SELL: readonly string[] = ['posTerminals', 'posOrders'];

/** What nobody can sell without having read it: the counter, what lies on the shelf, and whom one lends to. */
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

/** The permissions that somebody has, and with the right to sell also that of reading these resources. */
export const withReadingToSell =
  (isGranted: Granted, readToSell: readonly string[]): Granted =>
  (resource, action) =>
    isGranted(resource, action) ||
    (action === 'read' && readToSell.includes(resource) && isGranted('posOrders', 'create'));
