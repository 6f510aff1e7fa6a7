/*
 * Sends texts longer than a column can hold and expects a 400 that names the column or, for
 * activities and events, a text cut to fit. A text column takes 65,535 bytes, so characters of two
 * bytes reach the limit at half the count. The tests share one shop and one checklist template,
 * which are set up before them.
 */
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { domainEventBus } from '../../server/observers/domainEventBus.ts';
import { createTrace } from '../../server/observers/workflowTraceService.ts';
import { ActivityTrack } from '../../server/services/activityService.ts';
import { SETUP } from '../support/invoicing.ts';
import { anOpenShop } from '../support/shop.ts';

const shop = await anOpenShop();
const { owner, company_id, location_id, terminal_id, cash, products } = shop;
const [product_id] = products;

const field = { label: 'Piso limpio', type: 'check' };
const template = await owner.post('/api/checklist-templates', { title: 'Apertura', fields: [field] });
const { checklist_template_id } = template.body.data;
await owner.put('/api/dian/configuration', SETUP);

/** 35,000 characters of 70,000 bytes: too long for a column only when counted in bytes. */
const LONG = 'ñ'.repeat(35_000);
const payments = [{ payment_method_id: cash, amount: 1000, notes: LONG }];
const line = { product_id, quantity: 1, unit_price: 1000 };
const client = { name: 'Ana', identification_number: '1' };
/**
 * No label is too long by itself, but 700 of 100 characters make 70,000, too much for the one
 * column that stores them.
 */
const questions = Array.from({ length: 700 }, () => ({ ...field, label: 'a'.repeat(100) }));

test.each<[string, string, object]>([
  ['description', '/api/products', { name: 'Arroz', description: LONG }],
  ['name', '/api/categories', { name: LONG }],
  ['email', '/api/clients', { name: 'Ana', email: `${LONG}@shop.co` }],
  ['setting_value', '/api/settings', { company_id, setting_key: 'color', setting_value: LONG }],
  [
    'notes',
    '/api/pos-cash/sales',
    { location_id, terminal_id, total_amount: 1000, saleItems: [line], payments },
  ],
  ['notes', '/api/pos-cash/accounts', { location_id, terminal_id, name: 'Mesa 1', notes: LONG }],
  ['terms', '/api/quotations', { items: [line], terms: LONG }],
  ['request_id', '/api/quotations', { items: [line], request_id: LONG }],
  [
    'description',
    '/api/stockMovements',
    {
      product_id,
      location_id,
      quantity: 1,
      movement_type: 'IN',
      reference_type: 'ADJUSTMENT',
      description: LONG,
    },
  ],
  ['payload', '/api/dian/documents', { payload: { client, items: Array(20).fill({ ...line, name: LONG }) } }],
  ['fields', '/api/checklist-templates', { title: 'Cierre', fields: questions }],
  ['answers', '/api/checklist-submissions', { checklist_template_id, answers: { a: LONG, b: LONG } }],
])('a too long "%s" of %s is refused by its name', async (column, path, body) => {
  const { status, body: refusal } = await owner.post(path, body);
  expect(status).toBe(400);
  // The name may stand in the general message or in that of the first error, so both are joined; a
  // missing one adds no text.
  expect([refusal.message, refusal.errors?.[0].message].join()).toMatch(
    new RegExp(`\\b${column} (is too long|must have between)`),
  );
});

/**
 * One more than the 65,535 bytes of a text column.
 */
const endless = 'a'.repeat(65_536);
// The long text may sit deep inside a list, as in `options`, or be a key itself, as in the last
// case, where the pattern asks just for the beginning of the name.
test.each<[string, object]>([
  ['notes', { notes: endless }],
  ['options', { fields: [{ options: ['a', endless] }] }],
  ['aaa', { name: 'Granos', [endless]: 'a' }],
])('%s that no column can take is refused before anything is read', async (name, body) => {
  const read = vi.spyOn(db, 'select');
  const reply = await owner.post('/api/categories', body);
  expect(reply.status).toBe(400);
  expect(reply.body.message).toMatch(new RegExp(`^Validation failed: ${name}.* is too long$`));
  expect(read).not.toHaveBeenCalled();
  // Nothing else in these tests removes the spy, so it would stay on `db` for the next ones.
  read.mockRestore();
});

test('a stored checklist above the length limit can be saved as long as its questions stay unchanged', async () => {
  const { fields } = template.body.data;
  // Starts from a question as the server returned it, so that each one has the properties of a
  // stored question.
  const stored = questions.map(question => ({ ...fields[0], ...question }));
  // Written straight to the table, because the API refuses a list of this length.
  await db.run('UPDATE checklist_templates SET fields = ?', [JSON.stringify(stored)]);
  const path = `/api/checklist-templates/${checklist_template_id}`;
  const renamed = await owner.put(path, { title: 'Cierre', fields: stored });
  expect([renamed.status, renamed.body.data.title]).toEqual([200, 'Cierre']);
  expect((await owner.get(path)).body.data.fields).toEqual(stored);
  // One more question makes the list differ from the stored one, and the limit applies again.
  expect((await owner.put(path, { fields: [...stored, field] })).status).toBe(400);
});

test('activity and event texts that are too long are truncated', async () => {
  const { user_id } = owner.user;
  await ActivityTrack.updated('product', product_id, { userId: user_id, description: LONG });
  const { body } = await owner.get('/api/activities?entity_type=product&action=update');
  // 32,767 × 2 bytes = 65,534; one more ñ would make 65,536 and no longer fit.
  expect(body.data[0].description).toBe(LONG.slice(0, 32_767));

  const trace = createTrace({ companyId: company_id });
  await domainEventBus.emitTracked('shelf.counted', trace, { notes: LONG });
  const { body: events } = await owner.get(`/api/domain-event-traces/${trace.traceId}`);
  // The opening `{"notes":"` takes 10 bytes, which leaves 65,525, room for 32,762 ñ of two bytes.
  // The cut takes away the closing quote and brace, so the stored text cannot be parsed as JSON.
  expect(events.data[0].payload_json).toMatch(/^{"notes":"ñ{32762}$/);
});
