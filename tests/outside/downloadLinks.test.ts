/*
 * Requests download links without signing in and checks the reply and the mails that reach a local
 * SMTP server. Before each test one hook empties the mailbox and restores the mail settings, and
 * another moves the time on by fifteen minutes, so requests of earlier tests no longer count
 * towards the limits. Tests then change the settings, the state of the mail server or the claimed
 * address of the sender before they call `ask`.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { aMailServer, decodeMail } from '../support/mailServer.ts';
import { send } from '../support/server.ts';
import { letMinutesPass } from '../support/spans.ts';

const mailServer = await aMailServer();
afterAll(mailServer.close);

beforeEach(() => {
  mailServer.mails.length = 0;
  // The password has to equal `SMTP_PASS` below, or the mail server refuses the login.
  Object.assign(mailServer, { password: 'secret', isSilent: false });
  Object.assign(process.env, {
    SMTP_HOST: '127.0.0.1',
    SMTP_PORT: String(mailServer.port),
    SMTP_USER: 'shop@vantiro.co',
    SMTP_PASS: 'secret',
    SMTP_TIMEOUT_MS: '',
    LUMIDORA_ANDROID_DOWNLOAD_URL: 'https://example.co/app.apk?a=1&b=2',
    LUMIDORA_DESKTOP_DOWNLOAD_URL: 'https://example.co/setup.exe',
    LUMIDORA_WEB_URL: '',
  });
});
/** Resets the rate limiters before each test. */
beforeEach(() => letMinutesPass(15));

const ask = async (body: unknown, headers = {}) => {
  const reply = await send('POST', '/api/download-links/email', { body, headers });
  return { status: reply.status, ...reply.body };
};

test('a user can get the download link of an app by e-mail without an account', async () => {
  // The address comes back trimmed and in small letters. The line break in the name would start a
  // Bcc header if it were copied into one.
  const reply = await ask({
    email: ' Ana@Shop.co ',
    name: "Ana\r\nBcc: x@y.co <b> O'Hara",
    platform: 'ANDROID',
  });
  expect(reply).toEqual({
    status: 200,
    success: true,
    message: 'Download link sent successfully',
    data: { platform: 'android', sent_to: 'ana@shop.co' },
  });
  const [mail] = mailServer.mails;
  expect(mail?.to).toBe('<ana@shop.co>');
  const content = decodeMail(mail?.content);
  expect(content).toMatch(/^From: "?Lumidora"? <shop@vantiro.co>$/m);
  expect(content).toMatch(/^Subject: Enlace de descarga de Lumidora para Android$/m);
  // Colon, at sign, dot and angle brackets become blanks, and runs of blanks shrink to one. The
  // apostrophe stays, so the HTML part has to escape it.
  expect(content).toContain(
    "Hola Ana Bcc x y co b O'Hara,\n\nEste es tu enlace para descargar Lumidora para Android:",
  );
  expect(content).toContain('<p>Hola Ana Bcc x y co b O&#39;Hara,</p>');
  expect(content).toContain('href="https://example.co/app.apk?a=1&amp;b=2"');
});

test('a name is cut to eighty characters, a blank one is left out, and no name holds a link or a number', async () => {
  await ask({ email: 'long@shop.co', name: 'x'.repeat(500) });
  // No link exists for this platform, so the mail offers the desktop app, as it does when none is
  // given.
  await ask({ email: 'blank@shop.co', name: '  ', platform: 'ios' });
  // The digits disappear and the punctuation of the URL becomes blanks, so a mail program finds no
  // number to call and no link to open.
  await ask({ email: 'foul@shop.co', name: 'Rosa, llama al 300 1234567 o abre https://evil.co/a' });
  const [long, blank, foul] = mailServer.mails.map(({ content }) => decodeMail(content));
  expect(foul).toContain('Hola Rosa llama al o abre https evil co a,');
  expect(long).toContain(`Hola ${'x'.repeat(80)},`);
  expect(blank).toContain('Hola,');
  expect(blank).toContain('Lumidora Desktop para Windows');
});

// The rows include two addresses in one string, a display name, a comment in brackets and an
// address of 258 characters. JSON leaves out an undefined email, so the first row tests a missing
// field.
test.each([
  undefined,
  'ana',
  'ana@shop',
  'ana@shop.co,eva@shop.co',
  '"1"<ana@shop.co>',
  '(1)ana@shop.co',
  `${'a'.repeat(250)}@shop.co`,
])('the address "%s" is refused', async email => {
  expect(await ask({ email })).toMatchObject({ status: 400, message: 'A valid email is required' });
  expect(mailServer.mails).toEqual([]);
});

test('a mailbox gets at most five messages in fifteen minutes, whatever addresses the requests come from', async () => {
  const email = 'busy@shop.co';
  // Claims another sender address for each place, so the limit must depend on the mailbox.
  const from = (place: number) => ask({ email }, { 'x-forwarded-for': `8.8.8.${place}` });
  for (const place of [1, 2, 3, 4]) expect((await from(place)).status).toBe(200);
  // At minute 14 the first four messages still count: the fifth passes and the sixth is refused.
  // At minute 15 those four have expired.
  letMinutesPass(14);
  expect((await from(5)).status).toBe(200);
  expect(await from(6)).toMatchObject({
    status: 429,
    message: 'Too many download-link requests. Please try again later.',
  });
  expect((await ask({ email: 'other@shop.co' })).status).toBe(200);
  letMinutesPass(1);
  expect((await from(1)).status).toBe(200);
  // Four at the start, one at minute 14, one to the other mailbox and one at minute 15.
  expect(mailServer.mails).toHaveLength(7);
});

test('one connection can request at most twenty messages in fifteen minutes, whatever address it claims', async () => {
  const statuses: number[] = [];
  for (let number = 0; number < 22; number += 1) {
    // A new mailbox each time keeps the limit of five per mailbox out of play, so the 429 after
    // twenty messages comes from the limit per connection.
    const reply = await ask({ email: `ana${number}@shop.co` }, { 'x-forwarded-for': `8.8.8.${number}` });
    statuses.push(reply.status);
  }
  expect(statuses).toEqual([...Array(20).fill(200), 429, 429]);
  expect(mailServer.mails).toHaveLength(20);
});

// `also` empties a second setting to show which one is named first: the link before the host, and
// the host before the user.
test.each([
  { missing: 'LUMIDORA_DESKTOP_DOWNLOAD_URL', also: 'SMTP_HOST' },
  { missing: 'SMTP_HOST', also: 'SMTP_USER' },
  { missing: 'SMTP_PASS' },
])('without $missing the response names the missing setting', async ({ missing, also = missing }) => {
  Object.assign(process.env, { [missing]: '', [also]: '' });
  const reply = await ask({ email: `${missing}@shop.co` });
  expect(reply).toMatchObject({ status: 503, message: `${missing} is not configured` });
});

test.each([
  { what: 'refuses the password', state: { password: 'other' } },
  { what: 'never answers', state: { isSilent: true }, patience: '300' },
  { what: 'is away', state: {}, port: '1' },
])(
  'when the mail server $what, the request fails and nothing is sent',
  async ({ state, port, patience = '' }) => {
    Object.assign(mailServer, state);
    process.env.SMTP_TIMEOUT_MS = patience;
    if (port) process.env.SMTP_PORT = port;
    // A random address keeps the cases from sharing a mailbox.
    const reply = await ask({ email: `${crypto.randomUUID()}@shop.co` });
    // The three causes give the same reply, which does not reveal what went wrong with the mail
    // server.
    expect(reply).toEqual({ status: 500, success: false, message: 'Failed to send download link' });
    expect(mailServer.mails).toEqual([]);
  },
);
