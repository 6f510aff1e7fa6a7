import { beforeAll, expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Setting } from '../../server/model/setting.ts';
import { getSetting } from '../../server/services/settingsService.ts';
import { anOwner, type Person, send } from '../support/server.ts';

let owner: Person;
let company: number;

beforeAll(async () => {
  owner = await anOwner();
  company = owner.user.company_id;
});

const save = (setting_key: string, setting_value?: unknown) =>
  owner.post('/api/settings', { company_id: company, setting_key, setting_value });

test('the first save creates a setting and the next one changes it, whatever the capitals of its key', async () => {
  const first = await save('CURRENCY', 'COP');
  expect(first.status).toBe(201);
  expect(first.body.data).toEqual({
    setting_id: expect.any(Number),
    company_id: company,
    setting_key: 'currency',
    setting_value: 'COP',
  });
  const second = await save('Currency', 'USD');
  expect(second.status).toBe(200);
  expect(second.body.data).toEqual({ ...first.body.data, setting_value: 'USD' });
  expect((await owner.get(`/api/settings/${company}/currency`)).body.data).toEqual(second.body.data);
});

test('a setting that two devices save first at the same moment is there once', async () => {
  const replies = await Promise.all(['a', 'b', 'c'].map(value => save('phone', value)));
  expect(replies.every(({ status }) => status < 300)).toBe(true);
  expect(await Setting.count({ company_id: company, setting_key: 'phone' })).toBe(1);
});

test('a save without a value creates an empty setting, or keeps the existing value', async () => {
  const path = `/api/settings/${company}/date_format`;
  expect(await owner.patch(path, {})).toMatchObject({ status: 200, body: { data: { setting_value: null } } });
  await owner.patch(path, { setting_value: 'DD/MM/YYYY' });
  expect((await owner.patch(path, {})).body.data.setting_value).toBe('DD/MM/YYYY');
  expect((await owner.patch(path, { setting_value: null })).body.data.setting_value).toBeNull();
});

test('a key has at most 100 characters', async () => {
  expect((await save('k'.repeat(100), 'x')).status).toBe(201);
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  expect(await save('k'.repeat(101), 'x')).toMatchObject({
    status: 400,
    body: { success: false, message: 'Database validation error' },
  });
});

test.each([undefined, 'faulty'])(
  'many settings are saved in their order, and those before a faulty one stay saved (%s)',
  async request_id => {
    const shop = await anOwner();
    const path = `/api/settings/bulk/${shop.user.company_id}`;
    const [first, second] = [
      { setting_key: 'b', setting_value: '1' },
      { setting_key: 'a', setting_value: '2' },
    ];
    expect((await shop.put(path, { settings: [first, second] })).body.data).toMatchObject([first, second]);
    expect((await shop.put(path, { settings: 'none' })).body.data).toEqual([]);

    const faulty = [
      { ...first, setting_value: '3' },
      { setting_value: 'no key' },
      { ...second, setting_value: '4' },
    ];
    expect(await shop.put(path, { settings: faulty, request_id })).toMatchObject({
      status: 400,
      body: { message: 'Setting key is required for all settings' },
    });
    const { body } = await shop.get(`/api/settings?company_id=${shop.user.company_id}`);
    expect(body.data.settings).toMatchObject([second, { ...first, setting_value: '3' }]);
    // A refused request does not use up its `request_id`.
    expect((await shop.put(path, { settings: [second], request_id })).status).toBe(200);
  },
);

test.each([
  { query: '', status: 400, message: 'Company ID is required' },
  { query: '?company_id=shop', status: 400, message: 'Invalid company ID' },
  { query: '?company_id=0', status: 400, message: 'Invalid company ID' },
  { query: '?company_id=987654', status: 403, message: 'Forbidden' },
])('the settings of $query are refused with $status', async ({ query, status, message }) => {
  const reply = await owner.get(`/api/settings${query}`);
  expect(reply).toMatchObject({ status, body: { success: false, message } });
});

test('settings are read through the queue for lists, so that long ones do not block other requests', async () => {
  const reading = vi.spyOn(db, 'queueReads');
  expect((await owner.get(`/api/settings?company_id=${company}`)).status).toBe(200);
  expect(reading.mock.calls.map(([, reading]) => reading?.purpose)).toEqual(['list']);
  reading.mockRestore();
});

test('users cannot read or change settings of another company', async () => {
  await save('address', 'Calle 1');
  const stranger = await anOwner();
  const path = `/api/settings/${company}/address`;
  const entry = { setting_key: 'address', setting_value: 'Calle 2' };
  const replies = await Promise.all([
    stranger.get(path),
    stranger.patch(path, entry),
    stranger.post('/api/settings', { ...entry, company_id: company }),
    stranger.put(`/api/settings/bulk/${company}`, { settings: [entry] }),
  ]);
  expect(replies.map(({ status }) => status)).toEqual([403, 403, 403, 403]);
  expect((await owner.get(path)).body.data.setting_value).toBe('Calle 1');
});

test('the name and logo of a company can be read without a sign-in', async () => {
  const shop = await anOwner();
  const id = shop.user.company_id;
  const logo = async () => (await send('GET', `/api/settings/public/logo?company_id=${id}`)).body.data;
  expect(await logo()).toEqual({ organization_name: 'Organization', logo_url: null });

  await shop.patch(`/api/settings/${id}/organization_name`, { setting_value: 'Don José' });
  await shop.patch(`/api/settings/${id}/logo_url`, { setting_value: '' });
  expect(await logo()).toEqual({ organization_name: 'Don José', logo_url: null });
  await shop.patch(`/api/settings/${id}/logo_url`, { setting_value: '/uploads/logo.png' });
  expect((await logo()).logo_url).toBe('/uploads/logo.png');
});

test.each([
  { key: 'sk-abcdefgh-1234', shown: '…1234' },
  { key: 'sk-abcd-1234', shown: '…1234' },
  { key: 'sk-abc-1234', shown: '…' },
])('the language-model key $key is shown as $shown', async ({ key, shown }) => {
  const name = 'open_ai_api_key';
  expect((await save(name, key)).body.data.setting_value).toBe(shown);
  const { body } = await owner.get(`/api/settings?company_id=${company}`);
  expect(body.data.keys.OPEN_AI.KEY_NAME).toBe(name);
  const listed = body.data.settings.find((setting: { setting_key: string }) => setting.setting_key === name);
  expect(listed.setting_value).toBe(shown);
  expect((await owner.get(`/api/settings/${company}/${name}`)).body.data.setting_value).toBe(shown);

  // The form sends back the masked key, which must not replace the stored one.
  const settings = [{ setting_key: name, setting_value: shown }];
  const saved = await owner.put(`/api/settings/bulk/${company}`, { settings });
  expect(saved.body.data[0].setting_value).toBe(shown);
  expect((await getSetting(company, name.toUpperCase()))?.setting_value).toBe(key);
  const stored = await Setting.findOne({ where: { company_id: company, setting_key: name } });
  expect(stored?.setting_value).not.toContain(key);
});

test('a language-model key that an older version stored in plain text still works', async () => {
  const { user } = await anOwner();
  const where = { company_id: user.company_id, setting_key: 'open_ai_api_key' };
  await Setting.create({ ...where, setting_value: 'sk-from-before' });
  expect((await getSetting(user.company_id, 'open_ai_api_key'))?.setting_value).toBe('sk-from-before');
});
