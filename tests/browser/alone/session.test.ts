/*
 * Follows a user through registration, sign-in, expiry and renewal of the session in a real
 * browser. The tests create companies and users through the API, then use `page.route` to play a
 * server that refuses, loses or delays its answers. Such a route has to be removed before the next
 * sign-in, or the page would keep meeting the same false answer. Several tests then check two
 * things at once: typed text survives for the same user, and nothing of it reaches another one.
 */
import { expect, test } from 'vitest';
import { Company } from '../../../server/model/access/company.ts';
import { untilAnswered } from '../../support/browser.ts';
import { aColleague, anOwner } from '../../support/server.ts';
import { anOpenShop } from '../../support/shop.ts';
import { fill, fillRegistration, fillSignIn, press, visit } from '../../support/visit.ts';
import { returnToWindow } from '../../support/waiter.ts';

test('after a registration the sign-in selects the new company, whatever the device chose before', async () => {
  await anOwner({ company_name: 'Tienda Vieja' });
  // On this first visit the page settles on the old company by itself. The registration that
  // follows has to replace that choice.
  const page = await visit('/login');
  await page.getByText('Inicia sesión en tu cuenta de Tienda Vieja').waitFor();
  await page.goto('/register');
  const account = await fillRegistration(page, 'Tienda Nueva');
  await page.getByText('Inicia sesión en tu cuenta de Tienda Nueva').waitFor();
  // A typing error would otherwise be shown nowhere, and lock the owner out.
  await expect.poll(() => page.getByLabel('Correo Electrónico').inputValue()).toBe(account.email);
  // Only the password is typed, so this sign-in also depends on the e-mail address that the page
  // has filled in.
  await fill(page, 'Contraseña', account.password);
  await press(page, 'Iniciar Sesión');
  await page.waitForURL('**/dashboard');
});

test('the registration marks a field that the server refuses, and keeps the passwords', async () => {
  const { email } = await anOwner();
  const page = await visit('/register');
  await fill(page, 'Nombre Completo', 'Rosa Díaz');
  // Both values lie just outside the limits: "ro " has three characters but only two without its
  // space, and 51 is one more than the 50 allowed. The refusal keeps the form on its first step,
  // so the next value can be typed straight away.
  for (const [username, said] of [
    ['ro ', 'El nombre de usuario debe tener al menos 3 caracteres'],
    ['r'.repeat(51), 'Debe contener como máximo 50 caracteres'],
  ] as const) {
    await fill(page, 'Nombre de Usuario', username);
    await press(page, 'Siguiente');
    await page.getByText(said).waitFor();
  }
  // The address already belongs to the owner created above, so the server refuses this
  // registration after the form itself has accepted it.
  await fillRegistration(page, 'Tienda Sol', email);
  await page.getByRole('main').getByText('Ya existe un usuario con este correo').waitFor();
  await fill(page, 'Correo Electrónico', 'sol@tienda.example');
  // Only the address was replaced. The passwords are not typed again, so the company can be
  // created only if the form has kept them.
  await press(page, 'Crear Cuenta');
  await page.getByText('Inicia sesión en tu cuenta de Tienda Sol').waitFor();
});

test('a registration whose responses were lost creates one company, and the next press leads to its sign-in', async () => {
  const page = await visit('/register');
  const lose = async (path: string, isHeard: boolean) =>
    page.route(`**/api/auth/${path}`, async route => {
      // With `isHeard` the request reaches the server and takes effect, and only its answer is
      // thrown away. Without it the server never learns of the request. The page sees the same
      // broken connection in both cases.
      if (isHeard) await route.fetch();
      await route.abort();
    });
  // The registration is carried out but its answer is lost, and the sign-in that might reveal this
  // is cut off too. The page cannot know that the company exists.
  await lose('register', true);
  await lose('login', false);
  const email = 'ana@tienda.example';
  const account = await fillRegistration(page, 'Tienda Perdida', email);
  await page.getByText('No pudimos conectar con el servidor').waitFor();
  await page.unroute('**/api/auth/register');
  await page.unroute('**/api/auth/login');
  // Sends the same data a second time, now over a working connection, although the company is
  // already stored.
  await press(page, 'Crear Cuenta');
  await page.getByText('Inicia sesión en tu cuenta de Tienda Perdida').waitFor();
  await fillSignIn(page, account);
  await page.waitForURL('**/dashboard');
  // Counted in the database: the second press must lead to the existing company instead of adding
  // another.
  expect(await Company.count({ name: 'Tienda Perdida' })).toBe(1);
});

test('after a sign-in to another company, no data of the previous one is shown', async () => {
  const first = await anOwner({ company_name: 'Tienda Uno' });
  const second = await anOwner({ company_name: 'Tienda Dos' });
  await first.put(`/api/companies/${first.user.company_id}`, { logo_url: '/uploads/uno.png' });
  await first.post('/api/clients', { name: 'Doña Rosa' });

  const page = await visit('/clients', { person: first });
  // No file was uploaded under this address, so the route supplies a tiny picture. The reload
  // below makes the page ask for it with the route in place.
  await page.route('**/uploads/uno.png', route =>
    route.fulfill({ contentType: 'image/svg+xml', body: '<svg xmlns="http://www.w3.org/2000/svg"/>' }),
  );
  await page.reload();
  await page.getByText('Doña Rosa').waitFor();
  await page.getByAltText('Tienda Uno logo').waitFor();

  // The session expires while the page stays open.
  await page.route('**/api/clients?*', route => route.fulfill({ status: 401, json: { success: false } }));
  // Typing starts a new search, and its refusal is what tells the page that the session is over.
  await page.getByRole('textbox').fill('Rosa');
  await page.getByText('Tu sesión venció. Inicia sesión de nuevo.').waitFor();
  await page.unroute('**/api/clients?*');
  const answer = Promise.withResolvers<void>();
  // Holds back the client list of the second company until the test lets it go. Whatever the
  // screen shows in the meantime can only be left over from the first company.
  await page.route('**/api/clients?*', async route => {
    await answer.promise;
    await route.continue();
  });

  await page.getByRole('button', { name: /Tienda Dos/ }).click();
  await fillSignIn(page, second);
  await page.getByRole('link', { name: 'Clientes' }).click();
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();
  // Both counts are read at once, while the new list is still held. Releasing it earlier could
  // hide old data that was shown for a moment.
  expect(await page.getByText('Doña Rosa').count()).toBe(0);
  expect(await page.getByAltText('Tienda Uno logo').count()).toBe(0);
  answer.resolve();
});

test('text typed in a form is kept while its user signs in again, and hidden from other users', async () => {
  await anOwner();
  const owner = await anOwner({ company_name: 'Tienda Noche' });
  // The colleague is an administrator of the same company, so a missing right cannot explain why
  // the typed text stays hidden from this user.
  const colleague = await aColleague(owner, 'admin');
  const page = await visit('/categories', { person: owner });
  // A second window of the same browser context shares the storage and so the session of the
  // first. Its typed text must survive what happens in the other window.
  const beside = await page.context().newPage();
  await beside.goto('/suppliers');
  await beside.getByRole('textbox').fill('Molino');
  const name = page.getByLabel('Nombre de la Categoría');
  const endSession = async () => {
    // The pattern ends at the path, so a request with a query, such as a filtered list, does not
    // match it. The refusal is meant for the creation.
    await page.route('**/api/categories', route => route.fulfill({ status: 401, json: { success: false } }));
    // The other window is still signed in, and asks for the status of the request first.
    const asked = beside.waitForResponse('**/sent-sales/**');
    await page.getByRole('button', { name: /^Crear/ }).click();
    await page.getByRole('button', { name: /Tienda Noche/ }).waitFor();
    // The form is out of sight during the sign-in. That its text still exists is shown later, when
    // the same user has returned.
    expect(await name.isVisible()).toBe(false);
    await asked;
    // From here the server answers again, so the next sign-in finds working categories.
    await page.unroute('**/api/categories');
    await page.getByRole('button', { name: /Tienda Noche/ }).click();
  };
  await page.getByRole('button', { name: 'Añadir Categoría' }).first().click();
  await name.fill('Quesos');
  await endSession();
  await fillSignIn(page, owner);
  await expect.poll(() => name.inputValue()).toBe('Quesos');
  expect(await beside.getByRole('textbox').inputValue()).toBe('Molino');

  // The form is still open with its text. This time another person signs in, and the form must be
  // gone, not just hidden.
  await endSession();
  await fillSignIn(page, colleague);
  // Either screen may greet the colleague. Waiting for one of them ensures that the count below
  // looks at a finished page.
  await page.getByRole('heading', { name: /Panel de Control|Categorías/ }).waitFor();
  expect(await name.count()).toBe(0);
});

test('after an update of the server, an open page lets its user sign in, keeps the typed text and reloads on the next screen', async () => {
  await anOwner();
  const owner = await anOwner({ company_name: 'Tienda Nueva Versión' });
  const page = await visit('/categories', { person: owner });
  const name = page.getByLabel('Nombre de la Categoría');
  await page.getByRole('button', { name: 'Añadir Categoría' }).first().click();
  await name.fill('Quesos');
  // Requests still under way are allowed to finish first, so the blocked files affect only what
  // the page loads from now on.
  await untilAnswered(page);
  // The server no longer has the files of this page, and its own page names others.
  await page.route('**/assets/*', route => route.fulfill({ status: 404 }));
  await page.route('**/api/categories', route => route.fulfill({ status: 401, json: { success: false } }));
  await page.getByRole('button', { name: /^Crear/ }).click();
  await page.getByRole('button', { name: /Tienda Nueva Versión/ }).click();
  await page.unroute('**/api/categories');
  await fillSignIn(page, owner);
  await expect.poll(() => name.inputValue()).toBe('Quesos');
  await press(page, 'Cancelar');

  await page.route('/', async route => {
    // As soon as the page asks for the start page and learns of other files, the real ones are
    // available again, so the reload can succeed.
    await page.unroute('**/assets/*');
    await route.fulfill({ body: '<script src="/assets/new.js"></script>' });
  });
  // A change of screen inside the application fires no `load` event, so this wait proves a full
  // reload. It starts together with the click in order not to miss it.
  await Promise.all([page.waitForEvent('load'), page.getByRole('link', { name: 'Clientes' }).click()]);
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();
});

test('the cash received stays in the payment form when the cashier has to sign in again', async () => {
  const { owner, terminal_id } = await anOpenShop({ products: [{ price: 12_000 }] });
  // Besides the company of the shop there is a second one, and the right one is picked by its
  // button when the sign-in comes.
  await anOwner();
  const page = await visit(`/pos-sale/${terminal_id}`, { person: owner });
  await page.getByRole('button', { name: /^Arroz/ }).click();
  await page.getByRole('button', { name: /^Cobrar pedido/ }).click();
  await page.getByRole('button', { name: /^Cobrar \$/ }).click();
  const received = page.getByLabel('Recibido para cambio');
  // The dot separates thousands: 20.000 received for a product of 12.000 gives the change of 8.000
  // that is expected below.
  await received.fill('20.000');
  await page.route('**/api/**', route => route.fulfill({ status: 401, json: { success: false } }));
  // Coming back to the window makes the page ask the server again, and that request meets the
  // refusal.
  await returnToWindow(page);
  await page.getByText('Tu sesión venció. Inicia sesión de nuevo.').waitFor();
  await page.unroute('**/api/**');
  // The name must stand at the start and end at a word boundary, so a company "Tienda 1" would not
  // match "Tienda 12".
  await page.getByRole('button', { name: new RegExp(`^${owner.user.company.name}\\b`) }).click();
  await fillSignIn(page, owner);
  await expect.poll(() => received.inputValue()).toBe('20.000');
  // The change appears once the payment methods have been read.
  await page.getByRole('dialog').getByText('$ 8.000').first().waitFor();
  // Enter is enough to charge, which shows that the payment form is ready for the keyboard after
  // the sign-in.
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').getByRole('article').waitFor();
  await page.getByRole('dialog').getByText('$ 8.000').waitFor();
});

test('after a sign-in in the middle of a charge, the counter says that nothing was charged', async () => {
  const { owner, terminal_id } = await anOpenShop({ products: [{ price: 12_000 }] });
  await anOwner();
  const page = await visit(`/pos-sale/${terminal_id}`, { person: owner });
  await page.getByRole('button', { name: /^Arroz/ }).click();
  await page.getByRole('button', { name: /^Cobrar pedido/ }).click();
  await page.getByRole('button', { name: /^Cobrar \$/ }).click();
  // Set just before the last press, so that the charge itself is refused and not one of the steps
  // that lead to it.
  await page.route('**/api/**', route => route.fulfill({ status: 401, json: { success: false } }));
  await press(page, 'Cobrar');
  const company = page.getByRole('button', { name: new RegExp(`^${owner.user.company.name}\\b`) });
  await page.getByText('Tu sesión venció. Inicia sesión de nuevo.').waitFor();
  await page.unroute('**/api/**');
  await company.click();
  await fillSignIn(page, owner);
  await page.getByRole('main').getByText('No quedó guardado.').waitFor();
  // The order is kept after the sign-in and can be sent once more; the article that follows shows
  // that it went through this time.
  await page.getByRole('button', { name: /^Enviar de nuevo/ }).click();
  await page.getByRole('article').waitFor();
});

test('a user whose role was replaced signs in again and has the new one', async () => {
  await anOwner();
  const owner = await anOwner({ company_name: 'Tienda Cambio' });
  const colleague = await aColleague(owner, 'cashier');
  const page = await visit('/products', { person: colleague });
  await page.getByRole('heading', { name: 'Gestión de Productos' }).waitFor();
  // Waits until the first screen has all its answers, so that none of them mixes with the refusals
  // counted below.
  await untilAnswered(page);
  // The page still works with the token of a cashier while the server already knows the user as an
  // administrator.
  await owner.put(`/api/users/${colleague.user.user_id}`, { role: 'admin' });
  // The lists of the next screen are refused together, and the profile is read once for all of them.
  let refusals = 0;
  page.on('response', response => {
    if (response.status() === 403) refusals += 1;
  });
  let profileReadings = 0;
  await page.route('**/api/auth/profile', async route => {
    profileReadings += 1;
    // Holds the profile until at least two requests have been refused. A page that read the
    // profile once per refusal would then have a reason to ask again, and the count of one would
    // fail.
    await expect.poll(() => refusals).toBeGreaterThan(1);
    await route.continue();
  });
  await page.getByRole('link', { name: 'Caja Operativa' }).click();
  await page.getByText('Tu rol cambió. Inicia sesión de nuevo.').waitFor();
  expect(profileReadings).toBe(1);
  await page.getByRole('button', { name: /Tienda Cambio/ }).click();
  await fillSignIn(page, colleague);
  await page.getByRole('link', { name: 'Usuarios' }).waitFor();
});

test('a form keeps its typed text when its user loses a right, until it is closed', async () => {
  const owner = await anOwner();
  const permissions = ['products.read', 'clients.read', 'clients.create'];
  const { role_id } = (await owner.post('/api/roles', { name: 'helper', permissions })).body.data;
  const page = await visit('/clients', { person: await aColleague(owner, 'helper') });
  await page.getByRole('button', { name: 'Añadir Cliente' }).first().click();
  await fill(page, 'Nombre del Cliente *', 'Doña Luz');
  // Takes away both rights for clients while the form is open. The page learns of it only when its
  // next request is refused.
  await owner.put(`/api/roles/${role_id}`, { permissions: ['products.read'] });
  // After the refusal the page reads the profile again. The test waits for that answer, because
  // only then could the lost right close the form.
  await Promise.all([page.waitForResponse('**/api/auth/profile'), press(page, 'Crear Cliente')]);
  await page.getByText('No tienes permiso para hacer esto').first().waitFor();
  expect(await page.getByLabel('Nombre del Cliente *').inputValue()).toBe('Doña Luz');
  await press(page, 'Cancelar');
  // Once the form is closed nothing holds the user on this screen, and the products are the one
  // thing the role may still read.
  await page.getByRole('heading', { name: 'Gestión de Productos' }).waitFor();
});

test('an active session is renewed, and other windows continue with the new token', async () => {
  const owner = await anOwner();
  const page = await visit('/clients', { person: owner });
  const other = await page.context().newPage();
  await other.goto('/clients');
  await other.getByRole('textbox').fill('Rosa');
  const refreshed = page.waitForResponse('**/api/auth/refresh');
  // 13 × 3,600,000 ms puts the clock thirteen hours ahead. The reload starts the page at that
  // time, and it renews the session.
  await page.clock.setFixedTime(Date.now() + 13 * 3_600_000);
  await page.reload();
  const { data } = await (await refreshed).json();
  // The windows share `localStorage`, so the other one can read the new token without a reload of
  // its own.
  await expect.poll(() => other.evaluate(() => localStorage.getItem('token'))).toBe(data.token);
  // Only a request that carries the new token ends the wait. The pause of 300 ms between the keys
  // spreads the typing, which leaves room for searches along the way.
  const [request] = await Promise.all([
    other.waitForRequest(
      async request => (await request.headerValue('authorization')) === `Bearer ${data.token}`,
    ),
    other.getByRole('textbox').pressSequentially(' Díaz', { delay: 300 }),
  ]);
  expect(request.url()).toContain('/api/clients');
  // The complete text shows that the window was neither reloaded nor cleared while the token
  // changed.
  expect(await other.getByRole('textbox').inputValue()).toBe('Rosa Díaz');
});

test('an open page renews its session, and its menu follows the role', async () => {
  const owner = await anOwner();
  const made = await owner.post('/api/roles', { name: 'counter', permissions: ['products.read'] });
  const page = await visit('/products', { person: await aColleague(owner, 'counter') });
  // Timers set before the installation would not follow the clock, hence the reload.
  await page.clock.install();
  await page.reload();
  await page.getByRole('heading', { name: 'Gestión de Productos' }).waitFor();
  const permissions = ['products.read', 'clients.read'];
  // The role gains a right on the server only. The open page shows the new link after its renewal,
  // without another sign-in.
  await owner.put(`/api/roles/${made.body.data.role_id}`, { permissions });
  const refreshed = page.waitForResponse('**/api/auth/refresh');
  await page.clock.fastForward('13:00:00');
  expect((await refreshed).status()).toBe(200);
  await page.getByRole('link', { name: 'Clientes' }).waitFor();
});

test('Back does not return to the sign-in form, and a dialog that fails to load keeps the typed text', async () => {
  const owner = await anOwner({ company_name: 'Tienda Puerta' });
  const page = await visit('/');
  await press(page, 'Iniciar sesión');
  await page.getByRole('button', { name: /Tienda Puerta/ }).click();
  await fill(page, 'Correo Electrónico', owner.email);
  // Cuts off the file of the dialog, which is fetched only when the dialog is opened. The page
  // must report it and leave the form as it was.
  await page.route('**/PasswordRecoveryDialog*', route => route.abort());
  await press(page, 'Recuperar clave');
  await page.getByText('Ocurrió un error inesperado').waitFor();
  expect(await page.getByLabel('Correo Electrónico').inputValue()).toBe(owner.email);

  await fillSignIn(page, owner);
  await page.waitForURL('**/dashboard');
  await page.goBack();
  // A new page starts at `about:blank`. Going back once from the dashboard ends there, so neither
  // the start page nor the sign-in form has kept an entry of its own.
  expect(page.url()).toBe('about:blank');
});

test('with hundreds of companies, a search by name finds the own one for the sign-in', async () => {
  const names = Array.from({ length: 250 }, (_, number) => `Tienda Ámbar ${number}`);
  // Stored directly through the model, with a name and nothing else. Their buttons therefore show
  // only the name, while that of the real owner also has the address.
  await Company.createMany(names.map(name => ({ name })));
  const email = 'muñoz@tienda_sur.co';
  const owner = await anOwner({ company_name: 'Ámbar', email });
  const page = await visit('/login');
  const company = page.getByRole('button', { name: `Ámbar ${email}`, exact: true });
  await page.getByRole('button', { name: 'Tienda Ámbar 7', exact: true }).waitFor();
  // The list is loaded, as the button awaited above shows, but the own company is not in it before
  // the search.
  expect(await company.count()).toBe(0);
  // Typed without accent and in lower case. It fits the 250 other names too, so the own company
  // has to be offered among 251 hits.
  await fill(page, 'Busca tu empresa por nombre o correo', 'ambar');
  await company.click();
  await fillSignIn(page, owner);
  await page.waitForURL('**/dashboard');
});
