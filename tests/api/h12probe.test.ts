import { expect, test } from 'vitest';
import { RegisterSessionMethod } from '../../server/model/cashTables.ts';
import { Log } from '../../server/model/log.ts';
import { anOpenShop, aShop } from '../support/shop.ts';

test('race', async () => {
  const shop = await aShop();
  const { owner, location_id, company_id, cash } = shop;
  const bad: unknown[] = [];
  const seen: Record<string, number> = {};
  for (let round = 0; round < 60; round++) {
    const method = (await owner.post('/api/payment-methods', { name: `M${round}`, type: 'OTHER' })).body.data.payment_method_id;
    const t = (await owner.post('/api/pos-terminals', { location_id, terminal_name: `T${round}`, registers: [{ name: 'A', payment_method_ids: [cash, method] }] })).body.data.terminal_id;
    const late = async (ms: number, f: () => Promise<any>) => { await new Promise(r => setTimeout(r, ms)); return f(); };
    const [open, gone] = await Promise.all([
      owner.post('/api/pos-cash/sessions/open', { terminal_id: t }),
      late(round % 12, () => owner.delete(`/api/payment-methods/${method}`)),
    ]);
    const key = `${open.status}/${gone.status}`;
    seen[key] = (seen[key] ?? 0) + 1;
    const rows = await RegisterSessionMethod.count({ payment_method_id: method });
    if (gone.status === 200 && rows > 0) bad.push(round);
    await owner.post(`/api/pos-cash/sessions/${open.body.data?.session?.session_id}/close`);
  }
  console.log('RACE', process.env.DB_DIALECT, seen, 'bad', bad.length);
}, 60000);

test('odd', async () => {
  const { owner, location_id, terminal_id, cash } = await anOpenShop();
  const g = await owner.put('/api/pos-cash/terminals/access-grants', { terminal_id, grants: [null, 5, { user_id: owner.user.user_id, actions: null }] });
  console.log('NULLGRANT', g.status, JSON.stringify(g.body));
  const t = await owner.post('/api/pos-terminals', { location_id: String(location_id), terminal_name: 'X' });
  const [log] = await Log.findAll({ where: { entity_type: 'pos_terminal', entity_id: t.body.data.terminal_id } as object });
  console.log('LOG', JSON.stringify(log));
  const m = (await owner.post('/api/payment-methods', { name: 'Z', type: 'OTHER', is_active: 'false' }));
  console.log('PM', m.status, JSON.stringify(m.body));
  const u = await owner.put(`/api/payment-methods/${m.body.data?.payment_method_id}`, { is_active: 0 });
  console.log('PMU', u.status, JSON.stringify(u.body));
  const e = await owner.post('/api/pos-terminals');
  console.log('EMPTY', e.status, e.body.message);
  const s = await owner.get('/api/pos-terminals?status=BROKEN&location_id=abc&sortBy=x');
  console.log('LIST', s.status, JSON.stringify(s.body.pagination));
  const r = await owner.put(`/api/pos-terminals/${t.body.data.terminal_id}`, { registers: [null] });
  console.log('NULLREG', r.status, r.body.message);
  expect(1).toBe(1);
});
