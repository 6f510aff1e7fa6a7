import type { Route } from './routes.ts';
import type { OpenShop } from './shop.ts';

/** Valid values for the text and number members of request bodies. */
const FORM_VALUES = new URLSearchParams(
  [
    'name=Ángela&description=Nueva&notes=Ninguna&contact_name=Ana&address=Calle 1&phone=300&email=ana@shop.co',
    'full_name=Ana&role=cashier&password=secret-1&current_password=x&new_password=secret-2&company_name=Tienda',
    'currency=COP&logo_url=/a&unit=kg&item_type=product&cost_price=5&selling_price=10&image=/a.png&barcode=77',
    'code=bulto&symbol=bt&family=count&precision=2&sort_order=5&allows_decimals=true&equivalence_units=12',
    'sale_price=9000&quantity_step=1&quantity=1&movement_type=IN&reference_type=ADJUSTMENT&reference_id=1',
    'lot_number=L1&expiration_date=2031-05-01&sale_date=2026-03-10 22:30:00&valid_until=2031-05-01&type=CASH',
    'is_active=true&is_default=false&terminal_name=Caja 2&payment_status=PAID&total_amount=1000&amount=1000',
    'discount=0&tax=0&fund_code=profit&category_code=otros&third_party_name=Ana&opening_base_amount=5',
    'opening_note=Uno&closing_note=Dos&reference=Mesa&device_type=mock&parser_mode=regex&parser_regex=[0-9]',
    'setting_key=open_ai_api_key&setting_value=a key',
  ].join('&'),
);

/** A request body that is valid for every route: routes ignore members that they do not know. */
export function validRequestBody(shop: OpenShop) {
  const [product_id] = shop.products;
  const { company_id, location_id, terminal_id, session_id, client_id, cash: payment_method_id } = shop;
  const { user_id } = shop.owner.user;
  const line = { product_id, quantity: 1, unit_price: 1000, discount: 0, tax: 0, description: 'Un kilo' };
  return {
    ...Object.fromEntries(FORM_VALUES),
    ...{
      company_id,
      location_id,
      terminal_id,
      session_id,
      client_id,
      payment_method_id,
      product_id,
      user_id,
    },
    username: `ana${company_id}`,
    sku: `A-${company_id}`,
    resource_id: terminal_id,
    config: { value: '2.5 kg' },
    saleItems: [line],
    items: [line],
    payments: [{ payment_method_id, amount: 1000, notes: '' }],
    registers: [{ name: 'Cajón', code: 'C', payment_method_ids: [payment_method_id, shop.card] }],
    methods: [{ payment_method_id, opening_amount: 5, real_amount: 1000, note: 'Contado' }],
    presentations: [{ name: 'Caja', equivalence_units: 12, sale_price: 9000, quantity_step: 1 }],
    reserved_quantities: [{ product_id, location_id, quantity: 1 }],
    settings: [{ setting_key: 'color', setting_value: 'azul' }],
    grants: [{ user_id, actions: ['read', 'sell'] }],
    permissions: ['products.read', 1],
    // Not sent, except where the fuzzer sets it: each kind of record has other values for its status.
    status: undefined,
    request_id: undefined,
  };
}

/** Valid query parameters of lists. */
const QUERY_VALUES = Object.fromEntries(
  new URLSearchParams('search=a&page=1&limit=5&sortBy=name&sort=email&order=asc&status=OPEN&date=2026-03-10'),
);

const DEEPLY_NESTED = JSON.parse(`${'['.repeat(500)}${']'.repeat(500)}`);
/** Values that replace valid ones: wrong types, limits, broken characters, SQL and path fragments, invalid dates. */
const INVALID_VALUES = [
  ...[null, true, -1, 0, 1.5, 1e300, 1e-300, 2 ** 31, 2 ** 53, 9_999_999_999_999.998, '9'.repeat(40)],
  ...['', 'abc', '12abc', 'NaN', '%', '_%_', "'; --", '../..', '[', 'a\0b', '\ud800'],
  ...['🍞'.repeat(60), 'ñ'.repeat(300), 'ñ'.repeat(40_000)],
  ...['2026-02-30', '2026-13-45 25:61:00', '0000-00-00', '2026-03-10T22:30:00.000Z', '999999-01-01'],
  ...[[], {}, [null], [[1]], ['a', 2], { a: { b: 1 } }, { length: 3 }, { toString: 1 }, DEEPLY_NESTED],
];

/** Routes that deactivate or delete the signed-in user or the company, which would end all sessions. */
const SESSION_ENDING_ROUTES = /activate$|^DELETE .*(companies|users)/;

/** Leaves out routes that would end the session of the user who sends the requests. */
export const sessionKeepingRoutes = <Sent extends Route>(routes: readonly Sent[]) =>
  routes.filter(({ method, path }) => !SESSION_ENDING_ROUTES.test(`${method} ${path}`));

/**
 * Fuzzer: returns a function that makes the next random request to one of the routes. Requests are valid except for
 * some replaced values. The same seed gives the same requests.
 */
export function aFuzzer(shop: OpenShop, routes: readonly Route[], seed: number) {
  const allowedRoutes = sessionKeepingRoutes(routes);
  const random = seededRandom(seed);
  const oneOf = <Value>(list: readonly Value[]) => list[Math.floor(random() * list.length)] as Value;
  const fields = Object.entries(validRequestBody(shop));
  const named = [...fields, ...Object.entries(QUERY_VALUES)];
  const keys = [1, 2, 3, ...Object.values(shop).filter(value => typeof value === 'number')];

  function mutate(value: unknown, mutationRate: number): unknown {
    if (random() < mutationRate) return oneOf(INVALID_VALUES);
    if (Array.isArray(value)) return value.map(member => mutate(member, mutationRate));
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(
      Object.entries(value).map(([name, member]) => [name, mutate(member, mutationRate)]),
    );
  }

  function encodeMutated(value: unknown, mutationRate: number) {
    if (random() < mutationRate / 10) return '%zz';
    const given = mutate(value, mutationRate);
    const text = typeof given === 'object' ? JSON.stringify(given) : String(given);
    return encodeURIComponent(text.slice(0, 500).toWellFormed()) || '-';
  }

  return () => {
    const { method, path } = oneOf(allowedRoutes);
    const mutationRate = oneOf([0, 0.03, 0.1, 0.3]);
    const address = path.replace(/:\w+/g, () => encodeMutated(oneOf(keys), mutationRate));
    const query = [1, 2, 3].map(() => {
      const [name, value] = oneOf(named);
      return `${name}${random() < mutationRate ? oneOf(['[]', '[a]', '[toString]']) : ''}=${encodeMutated(value, mutationRate)}`;
    });
    const body = Object.fromEntries(fields.map(([name, value]) => [name, mutate(value, mutationRate / 2)]));
    return { method, path: `${address}?${query.join('&')}`, body: method === 'GET' ? undefined : body };
  };
}

/** Seeded random numbers between 0 and 1. */
function seededRandom(seed: number) {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
