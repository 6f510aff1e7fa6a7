/*
 * Tests the HTTP API for weight devices against fake scales, small TCP servers in the test process
 * that send a fixed text and hang up. A test creates a connection that points to such a port, has
 * the server read it, and compares the reply with what is stored afterwards. Many tests share one
 * owner, so connections pile up in that company. Tests that depend on the whole list or on the
 * border between companies therefore sign up an owner of their own.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { expect, test } from 'vitest';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { countServedDuring } from '../support/servedMeanwhile.ts';
import { aColleague, anOwner } from '../support/server.ts';

const PATH = '/api/weight-device-connections';
const owner = await anOwner();
const { company_id } = owner.user;
const { unit_id } = await MeasurementUnit.create({ company_id, code: 'kg', name: 'Kilogramo', symbol: 'kg' });

/** Fake scale: sends its weight to each connection, or nothing without a weight. */
async function aScale(weight?: string): Promise<number> {
  // Without a weight the socket is accepted but left open and silent, so only the reader's own
  // timeout can end the reading. An empty text differs: it closes the connection at once without a
  // byte.
  const scale = createServer((socket: Socket) => {
    if (weight !== undefined) socket.end(weight);
    // A socket error without a listener would be thrown in the test process, for instance when the
    // server drops the connection.
    socket.on('error', () => {});
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens. As
  // nothing closes the scale, `unref` keeps it from holding the process open.
  scale.listen(0, '127.0.0.1').unref();
  await once(scale, 'listening');
  return (scale.address() as AddressInfo).port;
}

/**
 * Throws unless the connection is created, so a faulty setup shows the server's message instead of
 * failing later on an undefined id. Values in `form` replace the default name, and `by` chooses
 * the company.
 */
async function connection(form: object, { by = owner } = {}) {
  const { status, body } = await by.post(PATH, { name: 'Balanza', ...form });
  if (status !== 201) throw new Error(`The connection was refused: ${body.message}`);
  return body.data;
}

const read = ({ connection_id }: { connection_id: number }) => owner.get(`${PATH}/${connection_id}/read`);
const testConnection = ({ connection_id }: { connection_id: number }) =>
  owner.post(`${PATH}/${connection_id}/test`);

// A comma counts as a decimal sign, and control characters around the number are ignored. With a
// regex the first group wins, so `W=(\d+)` takes 12 and not 7. Without a group the whole match
// counts, which gives 7. A pattern that does not match falls back to the first number: `N=7` still
// gives 7.
test.each([
  ['ST,GS,+0001.250kg', {}, 1.25],
  ['W: 2,5 kg', {}, 2.5],
  ['\u0002  -0.30\r\n', {}, -0.3],
  ['N=7 W=12 kg', { parser_mode: 'regex', parser_regex: 'W=(\\d+)' }, 12],
  ['N=7 W=12 kg', { parser_mode: 'regex', parser_regex: '\\d+' }, 7],
  ['N=7', { parser_mode: 'regex', parser_regex: 'W=(\\d+)' }, 7],
])('of the answer %j with %j the weight %d is read and kept', async (answer, parser, value) => {
  const scale = await connection({ ...parser, unit_id, config: { port: await aScale(answer) } });
  const { status, body } = await read(scale);
  expect(status).toBe(200);
  expect(body.data.reading).toEqual({
    value,
    raw: answer,
    unit: expect.objectContaining({ symbol: 'kg' }),
    read_at: expect.stringMatching(/Z$/),
  });
  expect(body.data.connection).toMatchObject({ last_value: value, last_raw: answer });
  const { body: list } = await owner.get(PATH);
  // The list must show the same row as the reply to the reading, which proves that the value was
  // stored and not only returned. Only `updated_at` may differ.
  expect(list.data).toContainEqual({ ...body.data.connection, updated_at: expect.any(String) });
});

test('a scale without a weight answers with the reason, and keeps its last reading', async () => {
  const noWeight = 'No numeric weight value was found in the device response';
  const word = { parser_mode: 'regex', parser_regex: '(kg)' };
  // The fourth entry is the raw answer, present only where the scale sent some text. A timeout of
  // 1 is raised to 500, hence the 500ms in the message. The third case closes without data, so it
  // must fail by itself and not by its long timeout.
  const cases: [form: object, status: number, message: string, raw?: string][] = [
    [{ config: { port: await aScale('W=kg'), timeout_ms: 15_000 } }, 422, noWeight, 'W=kg'],
    [{ config: { port: await aScale('W=1 kg') }, ...word }, 422, noWeight, 'W=1 kg'],
    [{ config: { port: await aScale(''), timeout_ms: 15_000 } }, 500, 'No se pudo leer el conector'],
    [{ config: { port: await aScale(), timeout_ms: 1 } }, 500, 'Socket timed out after 500ms'],
    [{ config: { port: 1 } }, 500, 'connect ECONNREFUSED 127.0.0.1:1'],
    [{ device_type: 'serial' }, 501, 'Serial support is not installed in this runtime.'],
    [{ device_type: 'mock', is_active: false }, 409, 'Weight connector is inactive'],
  ];
  for (const [form, statusCode, text, raw] of cases) {
    const scale = await connection(form);
    // The same matcher serves the outer message and the one nested in `data`, so both must contain
    // the text.
    const message = expect.stringContaining(text);
    const failed = await read(scale);
    expect([failed.status, failed.body]).toEqual([statusCode, { success: false, message }]);
    const tried = await testConnection(scale);
    expect([tried.status, tried.body]).toEqual([
      statusCode,
      { success: false, message, data: { ok: false, message, statusCode, ...(raw && { raw }) } },
    ]);
    // An empty update changes nothing and returns the stored row. The connection is new, so null
    // here means that neither the failed reading nor the failed test has written a value.
    const { body } = await owner.put(`${PATH}/${scale.connection_id}`, {});
    expect(body.data).toMatchObject({ last_value: null, last_read_at: null });
  }
});

test('another company cannot reach devices in the network of the server', async () => {
  const by = await anOwner();
  // The scale would give a valid weight, so a 403 below can only be a refusal and not a failed
  // reading.
  const port = await aScale('1.5 kg');
  for (const [device_type, status] of [
    ['socket', 403],
    ['serial', 403],
    ['mock', 200],
  ]) {
    // Creating the connection succeeds for all three types, as the helper throws otherwise. The
    // refusal comes only when the device is to be contacted.
    const { connection_id } = await connection({ device_type, config: { port } }, { by });
    expect((await by.get(`${PATH}/${connection_id}/read`)).status).toBe(status);
    expect((await by.post(`${PATH}/${connection_id}/test`)).status).toBe(status);
  }
});

test('a parser pattern that takes too long is aborted, and does not block other requests', async () => {
  // The digits are followed by `kg`, so `(\d+)+$` can never match. A backtracking engine tries
  // every way to split the 60 digits into groups, and their number doubles with each digit.
  const port = await aScale(`${'1'.repeat(60)}kg`);
  const scale = await connection({ parser_mode: 'regex', parser_regex: '(\\d+)+$', config: { port } });
  // Not awaited here, because the other requests have to be served while this one is still
  // pending.
  const reading = read(scale);
  expect(await countServedDuring(reading)).toBeGreaterThan(5);
  const { status, body } = await reading;
  expect([status, body.message]).toEqual([422, 'Parser regex takes too long']);
});

test('a simulated scale weighs around its value', async () => {
  // The value is given as text with a comma and must still count as 1.25, so with this drift a
  // reading lies between 1.23 and 1.27.
  const scale = await connection({ device_type: 'mock', config: { value: '1,25', drift: 0.02 } });
  const { body } = await testConnection(scale);
  expect(body).toMatchObject({ message: 'Lectura recibida correctamente', data: { ok: true } });
  expect(Math.abs(body.data.reading.value - 1.25)).toBeLessThanOrEqual(0.02);
  // A negative drift acts like none, so the reading is exact.
  const steady = await connection({ device_type: 'mock', config: { value: 1.25, drift: -1 } });
  expect((await read(steady)).body.data.reading).toMatchObject({ value: 1.25, raw: '1.25' });
});

const SERIAL = {
  port_path: '',
  baud_rate: 9600,
  data_bits: 8,
  parity: 'none',
  stop_bits: 1,
  delimiter: '\\n',
  timeout_ms: 2500,
};
// Omitted or unreadable settings take defaults, and numbers out of range move to the nearest
// limit: port 0 becomes 1, 70000 becomes 65535, and a timeout of 100 becomes 500. Text is trimmed
// or put in lower case, and settings of another device type, such as `value` for a serial scale,
// are dropped.
test.each([
  ['socket', {}, { host: '127.0.0.1', port: 4567, timeout_ms: 2500 }],
  ['socket', { port: 0, timeout_ms: 100 }, { host: '127.0.0.1', port: 1, timeout_ms: 500 }],
  [
    'socket',
    { host: ' pesa ', port: '70000', timeout_ms: 2e4 },
    { host: 'pesa', port: 65_535, timeout_ms: 15_000 },
  ],
  ['serial', { baud_rate: 110, parity: 'EVEN', value: 3 }, { ...SERIAL, baud_rate: 300, parity: 'even' }],
  ['mock', { value: 'x', timeout_ms: 'x', drift: '' }, { value: 1, drift: 0, timeout_ms: 2500 }],
])('a %s scale with the settings %j is stored with %j', async (device_type, config, stored) => {
  const { data } = (await owner.post(PATH, { name: 'Balanza', device_type, config })).body;
  expect(data.config).toEqual(stored);
  expect(data).not.toHaveProperty('config_json');
});

// The lengths 121 and 241 are refused, and a broken pattern is refused even when the form does not
// ask for the regex mode.
test.each([
  [{ name: 'a'.repeat(121) }, 400, 'Connection name is required and must be 120 characters or less'],
  [{ device_type: 'usb' }, 400, 'Invalid connector type'],
  [{ parser_mode: 'json' }, 400, 'Invalid parser mode'],
  [{ parser_mode: 'regex', parser_regex: ' ' }, 400, 'A parser regex is required when parser mode is regex'],
  [{ parser_regex: '(1' }, 400, 'Parser regex is invalid'],
  [{ parser_regex: '1'.repeat(241) }, 400, 'Parser regex is invalid'],
  [{ unit_id: 999_999 }, 404, 'Unit not found'],
])('a connection with %j is refused', async (wrong, status, message) => {
  const { connection_id, ...stored } = await connection({ device_type: 'mock' });
  // Creating and updating must apply the same checks and give the same messages.
  for (const reply of [
    await owner.post(PATH, { name: 'Balanza', ...wrong }),
    await owner.put(`${PATH}/${connection_id}`, wrong),
  ]) {
    expect([reply.status, reply.body]).toEqual([status, { success: false, message }]);
  }
  // The row must equal the one from before in all its fields, so a refused update may not store a
  // part of the form.
  const { body } = await owner.put(`${PATH}/${connection_id}`, {});
  expect(body.data).toEqual({ connection_id, ...stored });
});

test('an update keeps omitted values, and adapts the settings to a new type', async () => {
  const scale = await connection({ config: { host: 'pesa', timeout_ms: 900 }, parser_regex: 'W' });
  const change = async (form: object) => (await owner.put(`${PATH}/${scale.connection_id}`, form)).body.data;
  expect(await change({ name: 'Otra' })).toMatchObject({
    name: 'Otra',
    config: scale.config,
    parser_regex: 'W',
  });
  // New settings replace the old ones as a whole instead of being merged: giving only the port
  // resets the host from `pesa` and the timeout from 900 to their defaults.
  expect((await change({ config: { port: 9 } })).config).toEqual({
    host: '127.0.0.1',
    port: 9,
    timeout_ms: 2500,
  });
  expect((await change({ device_type: 'mock' })).config).toEqual({ value: 1, drift: 0, timeout_ms: 2500 });
});

test('a company has at most one default scale, which is listed first', async () => {
  const by = await anOwner();
  const defaults = async () => {
    const { body } = await by.get(`${PATH}?includeInactive=true`);
    return body.data.map((scale: { name: string; is_default: boolean }) => [scale.name, scale.is_default]);
  };
  // The order of creation matters: C takes the default from A although C is inactive, and B does
  // not take it from C, because 2 does not count as true.
  const { connection_id } = await connection({ name: 'A', is_default: 'SI' }, { by });
  await connection({ name: 'C', is_default: true, is_active: false }, { by });
  await connection({ name: 'B', is_default: 2 }, { by });
  expect(await defaults()).toEqual([
    ['C', true],
    ['A', false],
    ['B', false],
  ]);
  // Without the parameter the inactive C is left out.
  expect((await by.get(PATH)).body.data).toHaveLength(2);
  await by.put(`${PATH}/${connection_id}`, { is_default: true });
  // This update omits `is_default`, which must not clear it.
  await by.put(`${PATH}/${connection_id}`, { name: 'A2' });
  expect((await defaults())[0]).toEqual(['A2', true]);

  // Four simultaneous requests compete for the default. Which one wins is open, but exactly one
  // may remain.
  await Promise.all(['D', 'E', 'F', 'G'].map(name => connection({ name, is_default: true }, { by })));
  expect((await defaults()).filter(([, isDefault]: [string, boolean]) => isDefault)).toHaveLength(1);
});

test('the scales of another company are not found, and a cashier cannot manage scales', async () => {
  const { connection_id } = await connection({ device_type: 'mock' });
  const own = `${PATH}/${connection_id}`;
  const other = await anOwner();
  // The requests run in this order, with the deletion last. That the owner can still delete the
  // scale below shows that the other company did not remove it.
  for (const { status, body } of [
    await other.get(`${own}/read`),
    await other.post(`${own}/test`),
    await other.put(own, { name: 'x' }),
    await other.delete(own),
  ]) {
    expect([status, body.message]).toEqual([404, 'Weight connector not found']);
  }
  expect((await other.get(`${PATH}?includeInactive=1`)).body.data).toEqual([]);
  expect((await (await aColleague(owner, 'cashier')).get(PATH)).status).toBe(403);

  expect((await owner.delete(own)).body).toEqual({
    success: true,
    message: 'Weight connector deleted successfully',
  });
  expect((await read({ connection_id })).status).toBe(404);
});
