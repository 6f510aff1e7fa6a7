/*
 * Turns well-formed form values into random but repeatable requests. `aStorm` reads the values of
 * a shop once and returns a function; each call picks a route, fills its path, query and body, and
 * swaps some values for entries of `ODD`. All choices draw from one random state, so a request
 * depends on the seed, the routes, the shop and the calls before it. Nothing is sent here.
 */
import type { Route } from './routes.ts';
import type { OpenShop } from './shop.ts';

/** What the forms of the client say in texts and numbers. */
const TEXTS = new URLSearchParams(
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

/** A form that every route can make sense of: each takes the members that it knows. */
export function formOf(shop: OpenShop) {
  const [product_id] = shop.products;
  const { company_id, location_id, terminal_id, session_id, client_id, cash: payment_method_id } = shop;
  const { user_id } = shop.owner.user;
  const line = { product_id, quantity: 1, unit_price: 1000, discount: 0, tax: 0, description: 'Un kilo' };
  return {
    ...Object.fromEntries(TEXTS),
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
    // Mostly left out: each record has words of its own for its status.
    status: undefined,
    request_id: undefined,
  };
}

/** What the lists are asked for. */
const QUERY = Object.fromEntries(
  new URLSearchParams('search=a&page=1&limit=5&sortBy=name&sort=email&order=asc&status=OPEN&date=2026-03-10'),
);

const DEEP = JSON.parse(`${'['.repeat(500)}${']'.repeat(500)}`);
const ODD = [
  ...[null, true, -1, 0, 1.5, 1e300, 1e-300, 2 ** 31, 2 ** 53, 9_999_999_999_999.998, '9'.repeat(40)],
  ...['', 'abc', '12abc', 'NaN', '%', '_%_', "'; --", '../..', '[', 'a\0b', '\ud800'],
  ...['🍞'.repeat(60), 'ñ'.repeat(300), 'ñ'.repeat(40_000)],
  ...['2026-02-30', '2026-13-45 25:61:00', '0000-00-00', '2026-03-10T22:30:00.000Z', '999999-01-01'],
  ...[[], {}, [null], [[1]], ['a', 2], { a: { b: 1 } }, { length: 3 }, { toString: 1 }, DEEP],
];

/** After these, nobody would be signed in any more. */
const ENDINGS = /activate$|^DELETE .*(companies|users)/;

/**
 * The pattern sees method and path together: "DELETE /api/users/:id" is dropped, "GET
 * /api/users/:id" stays.
 */
export const lastingOf = <Sent extends Route>(routes: readonly Sent[]) =>
  routes.filter(({ method, path }) => !ENDINGS.test(`${method} ${path}`));

/** Makes requests to the routes in which more or less is not as it should be. The same seed makes the same ones. */
export function aStorm(shop: OpenShop, routes: readonly Route[], seed: number) {
  const lasting = lastingOf(routes);
  const random = randomNumbers(seed);
  const oneOf = <Value>(list: readonly Value[]) => list[Math.floor(random() * list.length)] as Value;
  const fields = Object.entries(formOf(shop));
  const named = [...fields, ...Object.entries(QUERY)];
  // Numeric members of the shop are its ids. They fill path parameters of whatever kind, so an id
  // often meets the wrong resource.
  const keys = [1, 2, 3, ...Object.values(shop).filter(value => typeof value === 'number')];

  // Draws anew at each level and copies instead of changing `value`, which later requests reuse.
  // At 0.15, `saleItems` takes eight draws (list, line, six members) and stays intact in about 27%
  // of cases.
  function disturbed(value: unknown, oddity: number): unknown {
    if (random() < oddity) return oneOf(ODD);
    if (Array.isArray(value)) return value.map(member => disturbed(member, oddity));
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(
      Object.entries(value).map(([name, member]) => [name, disturbed(member, oddity)]),
    );
  }

  function inAddress(value: unknown, oddity: number) {
    // Returned without encoding, as a malformed escape that `decodeURIComponent` rejects.
    if (random() < oddity / 10) return '%zz';
    const given = disturbed(value, oddity);
    const text = typeof given === 'object' ? JSON.stringify(given) : String(given);
    // `encodeURIComponent` throws on a lone surrogate, hence `toWellFormed`. The cut limits 40,000
    // "ñ" to 500, or 3,000 characters once encoded. An empty text becomes "-", so that a path
    // segment does not vanish.
    return encodeURIComponent(text.slice(0, 500).toWellFormed()) || '-';
  }

  return () => {
    const { method, path } = oneOf(lasting);
    // Chosen per request: with 0, a quarter of the draws, no value is replaced. Adding or
    // reordering draws changes what a seed produces.
    const oddity = oneOf([0, 0.03, 0.1, 0.3]);
    const address = path.replace(/:\w+/g, () => inAddress(oneOf(keys), oddity));
    const query = [1, 2, 3].map(() => {
      const [name, value] = oneOf(named);
      return `${name}${random() < oddity ? oneOf(['[]', '[a]', '[toString]']) : ''}=${inAddress(value, oddity)}`;
    });
    // Half the oddity, because the body carries all fields and would otherwise rarely keep enough
    // intact ones.
    const body = Object.fromEntries(fields.map(([name, value]) => [name, disturbed(value, oddity / 2)]));
    // `fetch` refuses a GET with a body.
    return { method, path: `${address}?${query.join('&')}`, body: method === 'GET' ? undefined : body };
  };
}

/** The same numbers between 0 and 1 for the same seed. */
function randomNumbers(seed: number) {
  // The seed must be a positive integer that is no multiple of the modulus, since a state of 0
  // repeats forever. Products stay below 2 ** 53 and thus exact.
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
