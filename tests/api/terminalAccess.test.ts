/*
 * Access to a POS terminal is tested through the API, along with two separate sets of actions
 * there: selling and sessions on one path, cash cycles and funds on another. Rights come from role
 * and location until grants are stored; a PUT to access-grants replaces the grants of a terminal,
 * while a PATCH to access changes single actions of single users. Two tests run the migration that
 * decides which old grants open a terminal. The first shop, its cashier and the stranger are
 * created once and shared, so what one test stores there is still present in the next; tests that
 * move staff build their own shop.
 */
import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { decideGrantAccess } from '../../server/migrations/decideGrantAccess.ts';
import { ResourceAccessGrant } from '../../server/model/access/resourceAccessGrant.ts';
import { Role } from '../../server/model/access/role.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { aColleague, type Person, signIn } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const ACCESS = '/api/pos-cash/terminals';
const shop = await anOpenShop();
const { owner, terminal_id, session_id } = shop;
const cashier = await aColleague(owner, 'cashier', { location_id: shop.location_id });
const stranger = await anOpenShop();

/**
 * Spreading `more` last lets a call override the grants: with `{ grants: undefined }` the property
 * disappears in JSON, which is a different request from one with an empty list of actions.
 */
const grant = (actions: unknown, more: object = {}) =>
  owner.put(`${ACCESS}/access-grants`, {
    terminal_id,
    grants: [{ user_id: cashier.user.user_id, actions }],
    ...more,
  });
const actionsOf = async (person = cashier, terminal = terminal_id) =>
  (await person.get(`${ACCESS}/access/current?terminal_id=${terminal}`)).body.data.actions;

/**
 * The order counts, as toEqual compares arrays position by position, and the replies are expected
 * in this order.
 */
const ALL_ACTIONS = ['session.open', 'session.close', 'sale.credit.create', 'cart.quantity.decrease'];

test('what a user may do at a terminal follows the grants there', async () => {
  // Opens a session first and then tries a sale on credit, so [201, 403] means that the session
  // was opened and the sale refused.
  const attempts = async () => {
    const credit = { payment_status: 'pending', terminal_id, location_id: shop.location_id };
    const saleItems = [{ product_id: shop.products[0], quantity: 1, unit_price: 1000 }];
    const replies = [
      await cashier.post('/api/pos-cash/sessions/open', { terminal_id }),
      await cashier.post('/api/pos-cash/sales', { ...credit, payment_method_id: shop.cash, saleItems }),
    ];
    return replies.map(reply => reply.status);
  };
  expect([await actionsOf(), await attempts()]).toEqual([ALL_ACTIONS, [201, 201]]);
  expect((await grant(['session.open'])).body.data).toMatchObject([
    { user: { user_id: cashier.user.user_id }, actions: ['session.open'] },
  ]);
  expect([await actionsOf(), await attempts()]).toEqual([['session.open'], [201, 403]]);
  // An empty list of actions is still a grant: it takes everything from the cashier instead of
  // returning him to the rights of his role.
  await grant([]);
  expect([await actionsOf(), await attempts()]).toEqual([[], [403, 403]]);
  expect(await cashier.post(`/api/pos-cash/sessions/${session_id}/close`)).toMatchObject({
    status: 403,
    body: { message: 'No tienes permiso para realizar esta acción en esta terminal' },
  });
  expect(await actionsOf(owner)).toEqual(ALL_ACTIONS);

  // Without the grants property the stored grants are removed and the role decides again, so the
  // cashier is back from no action to all four.
  const removed = await grant([], { grants: undefined });
  expect([removed.body.data, await actionsOf()]).toEqual([[], ALL_ACTIONS]);
});

test('invalid grants leave the stored ones unchanged, and grants of another company cannot be reached', async () => {
  await grant(['session.open']);
  // Naming an action twice is a conflict. The refused request must not have cleared or partly
  // replaced the grant stored just before, which the next line checks.
  expect((await grant(['session.close', 'session.close'])).status).toBe(409);
  expect(await actionsOf()).toEqual(['session.open']);
  const foreign = { user_id: stranger.owner.user.user_id, actions: ['session.open'] };
  // The user of another company and the null entry are dropped without an error message being
  // expected, so the list that comes back is empty.
  expect((await grant([], { grants: [foreign, null] })).body.data).toEqual([]);

  // Only a positive whole number is an id. The empty string and 2.5 are the tricky ones:
  // Number('') is 0, and parseInt('2.5') would quietly give 2.
  for (const wrong of ['abc', '0', '-3', '2.5', '']) {
    const reply = await owner.get(`${ACCESS}/access-grants?terminal_id=${wrong}`);
    expect(reply).toMatchObject({ status: 400, body: { message: 'terminal_id es obligatorio' } });
  }
  // The foreign owner may read neither the list nor his own access here. The cashier belongs to
  // the company and works at this terminal, yet may not read the list of grants.
  const refused = [
    await stranger.owner.get(`${ACCESS}/access-grants?terminal_id=${terminal_id}`),
    await stranger.owner.get(`${ACCESS}/access/current?terminal_id=${terminal_id}`),
    await cashier.get(`${ACCESS}/access-grants?terminal_id=${terminal_id}`),
  ];
  expect(refused.map(reply => reply.status)).toEqual([403, 403, 403]);
});

test('terminal access and cash access have separate actions', async () => {
  const path = '/api/pos-cash/operational-cycles';
  const current = await cashier.get(`${path}/access/current?terminal_id=${terminal_id}`);
  const { actions } = current.body.data;
  const grants = [{ user_id: cashier.user.user_id, actions: ['cycle.read', 'profit.read'] }];
  await owner.put(`${path}/access-grants`, { terminal_id, grants });
  const configured = await cashier.get(`${path}/access/current?terminal_id=${terminal_id}`);
  expect(configured.body.data.actions).toEqual(['cycle.read', 'profit.read']);
  // Shows that the grant had an effect: had the role given exactly these two actions already, the
  // check above would pass without any grant.
  expect(actions).not.toEqual(['cycle.read', 'profit.read']);
  const funds = await cashier.get(`/api/pos-cash/funds?terminal_id=${terminal_id}`);
  // The list of funds follows the actions: with profit.read but without base.read only the profit
  // fund is left.
  expect(funds.body.data.map((fund: { code: string }) => fund.code)).toEqual(['profit']);
  const { cycle_id } = (await owner.post(`${path}/open`, { terminal_id })).body.data;
  // Reading a cycle does not include closing it. The cycle therefore stays open in the shared
  // shop, where the later test of cash rights books at the same terminal.
  expect((await cashier.post(`${path}/${cycle_id}/close`)).status).toBe(403);
});

/** Access as the dialog shows it: the actions of each person, and those that are fixed there. */
async function accessAt(path: string, terminal: number, people: Person[], asker = owner) {
  const { body } = await asker.get(`${path}/access?terminal_id=${terminal}`);
  const found: { user_id: number; actions: string[]; fixed: string[] }[] = body.data;
  return people.map(({ user }) => {
    // The result follows the order of `people`, not that of the reply. Someone absent from the
    // reply yields [undefined, undefined], which fails the comparison instead of throwing here.
    const { actions, fixed } = found.find(({ user_id }) => user_id === user.user_id) ?? {};
    return [actions, fixed];
  });
}

test('the access list of a terminal shows what each user can really do there', async () => {
  const { location_id } = shop;
  await owner.post('/api/roles', { name: 'bodega', permissions: ['stockMovement.read', 'posOrders.create'] });
  const here = await aColleague(owner, 'cashier', { location_id });
  const nowhere = await aColleague(owner, 'cashier');
  const people = [
    owner,
    here,
    nowhere,
    await aColleague(owner, 'nobody'),
    await aColleague(owner, 'bodega', { location_id }),
  ];
  const selling = ['sale.credit.create', 'cart.quantity.decrease'];
  // Each row holds the allowed actions, then the fixed ones. The owner has everything and cannot
  // lose it; the local cashier has everything, all of it changeable. The cashier without a
  // location has nothing yet but could be given all four, whereas for the role nobody all four are
  // fixed as off. The last role has both sale actions, changeable, while the session actions stay
  // off.
  expect(await accessAt(ACCESS, terminal_id, people)).toEqual([
    [ALL_ACTIONS, ALL_ACTIONS],
    [ALL_ACTIONS, []],
    [[], []],
    [[], ALL_ACTIONS],
    [selling, ['session.open', 'session.close']],
  ]);
});

test('changing one action of one user changes nothing else', async () => {
  const { location_id } = shop;
  const form = { location_id, terminal_name: 'Caja 9' };
  // The second terminal is at the same location, so the same role rights apply at both and a
  // change that spills over to the first one would show.
  const other = (await owner.post(ACCESS, form)).body.data.terminal_id;
  const [ana, eva] = [
    await aColleague(owner, 'cashier', { location_id }),
    await aColleague(owner, 'cashier', { location_id }),
  ];
  const old = await aColleague(owner, 'cashier', { location_id });
  await owner.put(`${ACCESS}/access-grants`, {
    terminal_id: other,
    grants: [{ user_id: old.user.user_id, actions: ['session.open'] }],
  });
  const choose = async ({ user }: Person, action: string, is_allowed: boolean) => {
    const changes = [{ user_id: user.user_id, action, is_allowed }];
    expect((await owner.patch(`${ACCESS}/access`, { terminal_id: other, changes })).status).toBe(200);
  };
  // Two simultaneous changes from dialogs that do not show each other's change.
  await Promise.all([choose(ana, 'sale.credit.create', false), choose(ana, 'session.close', false)]);
  await choose(old, 'session.close', true);
  const people = [ana, eva, old];
  const actions = async (terminal: number) =>
    (await accessAt(ACCESS, terminal, people)).map(([actions]) => actions);
  // Ana keeps the four actions of her role minus the two taken away, so neither simultaneous
  // change overwrote the other. Eva was not touched. The third user had a stored grant of one
  // action, and the change adds to that grant, not to the rights of the role.
  expect(await actions(other)).toEqual([
    ['session.open', 'cart.quantity.decrease'],
    ALL_ACTIONS,
    ['session.open', 'session.close'],
  ]);
  expect(await actions(terminal_id)).toEqual([ALL_ACTIONS, ALL_ACTIONS, ALL_ACTIONS]);
});

const CASH_ACCESS = '/api/pos-cash/operational-cycles';

/** A shop with two locations and one terminal, and actions of its owner on the staff of both locations. */
async function aShopWithTwoPlaces() {
  // Hides the shared shop, owner and terminal of the same names, so moving staff does not disturb
  // the other tests.
  const shop = await anOpenShop();
  const { owner, terminal_id } = shop;
  const elsewhere = (await owner.post('/api/locations', { name: 'Norte' })).body.data.location_id;
  const choose = async ({ user }: Person, path: string, action: string, is_allowed: boolean) => {
    const changes = [{ user_id: user.user_id, action, is_allowed }];
    expect((await owner.patch(`${path}/access`, { terminal_id, changes })).status).toBe(200);
  };
  const move = ({ user }: Person, place: number) =>
    owner.put(`/api/users/${user.user_id}`, { location_id: place });
  // Any status other than 200 counts as not reaching the terminal.
  const reaches = async (person: Person) =>
    (await person.get(`${ACCESS}/access/current?terminal_id=${terminal_id}`)).status === 200;
  const hire = (place: number) => aColleague(owner, 'cashier', { location_id: place });
  return { ...shop, elsewhere, choose, move, reaches, hire };
}

test('a revoked right gives no access to a terminal, and access granted to a user of another location stays', async () => {
  const { owner, location_id, elsewhere, terminal_id, choose, move, reaches, hire } =
    await aShopWithTwoPlaces();
  const [ana, eva, supervisor] = [await hire(location_id), await hire(elsewhere), await hire(elsewhere)];
  await choose(ana, ACCESS, 'sale.credit.create', false);
  await choose(ana, ACCESS, 'session.close', false);
  // Giving back what the role allowed anyway must not count as an invitation. Ana has
  // session.close only through her location, so she loses the terminal when she moves away.
  await choose(ana, ACCESS, 'session.close', true);
  await choose(ana, CASH_ACCESS, 'base.read', false);
  expect(await reaches(ana)).toBe(true);
  await move(ana, elsewhere);
  expect(await reaches(ana)).toBe(false);
  expect(await accessAt(ACCESS, terminal_id, [ana], owner)).toEqual([[[], []]]);
  // Saving all grants unchanged does not restore the access.
  const all = `/api/pos-cash/terminals/access-grants?terminal_id=${terminal_id}`;
  const grants = (await owner.get(all)).body.data;
  expect((await owner.put(all, { terminal_id, grants })).status).toBe(200);
  expect(await reaches(ana)).toBe(false);
  // A revoked action stays revoked after the return to the location.
  await move(ana, location_id);
  expect(await actionsOf(ana, terminal_id)).not.toContain('sale.credit.create');

  // Eva works elsewhere, so session.open is what opens the terminal to her. Neither a second
  // action given and taken back nor a stay at the location with one action refused may end or
  // widen this: after she leaves, exactly session.open remains. Taking away that last action ends
  // her access.
  await choose(eva, ACCESS, 'session.open', true);
  await choose(eva, ACCESS, 'session.close', true);
  await choose(eva, ACCESS, 'session.close', false);
  await choose(eva, CASH_ACCESS, 'base.read', false);
  await move(eva, location_id);
  await choose(eva, ACCESS, 'sale.credit.create', false);
  await move(eva, elsewhere);
  expect(await actionsOf(eva, terminal_id)).toEqual(['session.open']);
  await choose(eva, ACCESS, 'session.open', false);
  expect(await reaches(eva)).toBe(false);

  const permissions = ['posTerminals.read', 'posTerminals.readAll', 'posOrders.create'];
  await owner.post('/api/roles', { name: 'supervisor', permissions });
  const appoint = (role: string) => owner.put(`/api/users/${supervisor.user.user_id}`, { role });
  await appoint('supervisor');
  // The role reaches all terminals at this moment. A refusal stored now must not turn into access
  // once the user is a cashier of another location again.
  await choose(supervisor, ACCESS, 'sale.credit.create', false);
  await appoint('cashier');
  expect(await reaches(supervisor)).toBe(false);
});

test('after the update, old grants give access to a terminal only to users who were granted it', async () => {
  const { company_id, location_id, elsewhere, choose, move, reaches, hire } = await aShopWithTwoPlaces();
  const [moved, staying, invited] = [await hire(location_id), await hire(location_id), await hire(elsewhere)];
  for (const [path, action] of [
    [ACCESS, 'session.close'],
    [CASH_ACCESS, 'base.read'],
  ] as const) {
    await choose(moved, path, action, false);
    await choose(staying, path, action, false);
    await choose(invited, path, action, true);
  }
  // Everything logged so far gets a time one day before the created_at of the grants below, so the
  // hiring comes before the grants and the following move is not part of this older history.
  await db.run("UPDATE logs SET created_at = '2026-01-01 10:00:00' WHERE company_id = ?", [company_id]);
  const created_at = '2026-01-02 10:00:00';
  // Sets the flag on all grants of the company, including those that merely took an action away.
  // That is why `moved` still reaches the terminal from elsewhere until the migration has decided.
  await ResourceAccessGrant.update({ gives_access: true, created_at }, { company_id });
  await move(moved, elsewhere);
  expect(await reaches(moved)).toBe(true);

  await decideGrantAccess(new Set(['resource_access_grants.gives_access']));
  // This user moves only after the migration and so was still at the location when her grant was
  // judged. A flag wrongly left on would show now, as she would keep reaching the terminal.
  await move(staying, elsewhere);
  expect(await Promise.all([moved, staying, invited].map(reaches))).toEqual([false, false, true]);
});

test.each([
  { role: 'a role of the company that no longer opens all terminals', isOwn: true },
  { role: 'a shared role that opens all terminals', isOwn: false },
])('the access of old grants is decided by $role', async ({ isOwn }) => {
  const { owner, elsewhere, choose, reaches } = await aShopWithTwoPlaces();
  const name = isOwn ? 'gerente' : 'jefe';
  const permissions = ['posTerminals.read', 'posTerminals.readAll'];
  // Both companies get a role of the same name and permissions, so only the ids tell them apart.
  // In the first case the company's own role then loses the right to all terminals, and the shared
  // one keeps it.
  const shared = (await stranger.owner.post('/api/roles', { name, permissions })).body.data;
  const own = (await owner.post('/api/roles', { name, permissions })).body.data;
  if (isOwn) await owner.put(`/api/roles/${own.role_id}`, { permissions: ['posTerminals.read'] });
  const manager = await aColleague(owner, name, { location_id: elsewhere });
  const { user_id } = manager.user;
  // `isOwn` is both the choice stored here and the result expected at the end: an allowed action
  // under a role that does not open all terminals is an invitation, a refused one under a role
  // that does is none.
  await choose(manager, ACCESS, 'session.open', isOwn);
  // State after an update from a version in which companies shared their roles.
  await UserRole.update({ role_id: shared.role_id }, { user_id });
  // With stands_for the company's own role takes the place of the shared one the user now refers
  // to. Without an own role, the shared role itself has to decide.
  if (isOwn) await Role.update({ stands_for: shared.role_id }, { role_id: own.role_id });
  else await Role.destroy({ role_id: own.role_id });
  await ResourceAccessGrant.update({ gives_access: true }, { user_id });

  await decideGrantAccess(new Set(['resource_access_grants.gives_access']));
  // As a cashier of another location the manager gets nothing from the role, so only the grant can
  // still open the terminal.
  await owner.put(`/api/users/${user_id}`, { role: 'cashier' });
  expect(await reaches(await signIn(manager.email, manager.password))).toBe(isOwn);
});

test('cash rights follow the role until one is changed, and then show what the user can book', async () => {
  const path = '/api/pos-cash/operational-cycles';
  const ana = await aColleague(owner, 'cashier', { location_id: shop.location_id });
  // Sends the given choices and returns the actions as the list shows them afterwards. An empty
  // object changes nothing and so just reads the current state.
  const choose = async (choices: Record<string, boolean>) => {
    const changes = Object.entries(choices).map(([action, is_allowed]) => ({
      ...ana.user,
      action,
      is_allowed,
    }));
    await owner.patch(`${path}/access`, { terminal_id, changes });
    const [access] = await accessAt(path, terminal_id, [ana]);
    return access?.[0];
  };
  const usual = ['cycle.read', 'cycle.create', 'cycle.update', 'base.read', 'inventory.read', 'profit.read'];
  const [entry, exit] = ['movement.entry.create', 'movement.exit.create'];
  await owner.post('/api/pos-cash/funds', { code: 'petty', name: 'Caja menor' });
  await owner.post('/api/pos-cash/movement-categories', { code: 'taxi', name: 'Taxi' });
  const takeTaxi = () =>
    ana.post('/api/pos-cash/fund-movements', {
      ...{ amount: 10, category_code: 'taxi', fund_code: 'petty', movement_type: 'OUT' },
      ...{ payment_method_id: shop.cash, terminal_id },
    });
  expect(await choose({})).toEqual(usual);
  expect((await takeTaxi()).status).toBe(403);
  expect(await choose({ 'base.read': false })).toEqual(usual.filter(action => action !== 'base.read'));
  expect((await takeTaxi()).status).toBe(403);
  // Allowing profit.create brings both movement rights along, since a profit movement could not be
  // booked without them. As a result the taxi payment, refused twice before, goes through as well.
  expect(await choose({ 'profit.create': true })).toEqual(
    expect.arrayContaining(['profit.create', entry, exit]),
  );
  const pay = () =>
    ana.post('/api/pos-cash/fund-movements', {
      ...{ amount: 10, category_code: 'rent', payment_method_id: shop.cash, terminal_id },
    });
  expect((await pay()).status).toBe(201);
  expect((await takeTaxi()).status).toBe(201);
  // The dependency also works backwards: without the movement rights profit.create disappears from
  // the list, and the rent payment that was just accepted is refused.
  expect(await choose({ [entry]: false, [exit]: false })).not.toContain('profit.create');
  expect((await pay()).status).toBe(403);
});

test('an open cash cycle is visible only to users with the right to see it', async () => {
  const path = '/api/pos-cash/operational-cycles';
  const { owner, terminal_id, location_id } = await anOpenShop();
  const cashier = await aColleague(owner, 'cashier', { location_id });
  // In this order: the owner, a cashier of the location, a cashier without a location and the
  // owner of another company. The lists expected below follow it.
  const people = [owner, cashier, await aColleague(owner, 'cashier'), stranger.owner];
  const found = async () => {
    const replies = await Promise.all(people.map(person => person.get(`${path}/terminals`)));
    return replies.map(({ body }) => body.data);
  };
  expect(await found()).toEqual([[], [], [], []]);
  await owner.post(`${path}/open`, { terminal_id });
  expect(await found()).toEqual([[{ terminal_id }], [{ terminal_id }], [], []]);
  // The grant replaces the cashier's role rights and leaves out cycle.read, so the open cycle
  // disappears for him although he still works at the location.
  const grants = [{ user_id: cashier.user.user_id, actions: ['profit.read'] }];
  await owner.put(`${path}/access-grants`, { terminal_id, grants });
  expect(await found()).toEqual([[{ terminal_id }], [], [], []]);
});

test('a user who manages users and terminals cannot extend her own access', async () => {
  const { owner, location_id, terminal_id } = await anOpenShop();
  const elsewhere = (await owner.post('/api/locations', { name: 'Bodega' })).body.data.location_id;
  const permissions = ['users.read', 'users.update', 'posTerminals.read', 'posTerminals.update'];
  await owner.post('/api/roles', { name: 'keeper', permissions });
  const keeper = await aColleague(owner, 'keeper', { location_id: elsewhere });
  const { user_id } = keeper.user;
  const refusals = {
    place: 'You cannot change your own rights',
    terminal: 'No tienes permiso para operar este punto de venta',
  };
  // Two ways to the same end: the keeper moves herself to the terminal's location, or moves the
  // terminal to hers. Her permissions cover both kinds of update, yet both must be refused.
  const moves = [
    await keeper.put(`/api/users/${user_id}`, { location_id }),
    await keeper.put(`/api/pos-terminals/${terminal_id}`, { location_id: elsewhere }),
  ];
  expect(moves.map(({ body }) => body.message)).toEqual(Object.values(refusals));
  // Sending the location she already has is no change of rights, so a form that submits all fields
  // still saves her name.
  expect(
    (await keeper.put(`/api/users/${user_id}`, { location_id: elsewhere, full_name: 'Ana' })).status,
  ).toBe(200);

  await owner.put(`/api/users/${user_id}`, { location_id });
  await owner.put(`${ACCESS}/access-grants`, {
    terminal_id,
    grants: [{ user_id, actions: ['session.open'] }],
  });
  const changes = [{ user_id, action: 'session.close', is_allowed: true }];
  // Removing all grants would be a gain for her too, as her restriction to session.open would go
  // with them. It is refused just like adding session.close directly.
  const ends = [
    await keeper.put(`${ACCESS}/access-grants`, { terminal_id, grants: [] }),
    await keeper.patch(`${ACCESS}/access`, { terminal_id, changes }),
  ];
  expect(ends.map(({ body }) => body.message)).toEqual([refusals.place, refusals.place]);
  const staff = (await keeper.get(`${ACCESS}/access?terminal_id=${terminal_id}`)).body.data;
  expect(staff.find((each: { user_id: number }) => each.user_id === user_id).fixed).toEqual(ALL_ACTIONS);
  expect(await actionsOf(keeper, terminal_id)).toEqual(['session.open']);
  // The same request for someone else succeeds, so the refusal depends on whose rights are changed
  // and not on a missing permission.
  const others = [{ user_id: owner.user.user_id, action: 'session.close', is_allowed: true }];
  expect((await keeper.patch(`${ACCESS}/access`, { terminal_id, changes: others })).status).toBe(200);
});
