import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { freePort } from '../support/freePort.ts';
import { startServer } from '../support/serverProcess.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

const TILLS = 8;
const STOCK = 10_000;

/** Number of open transactions of the other server. */
async function countOpenTransactions() {
  const [row] = await db.selectArrays(
    `SELECT COUNT(*) FROM information_schema.innodb_trx AS open
     JOIN information_schema.processlist AS connections ON connections.id = open.trx_mysql_thread_id
     WHERE connections.db = DATABASE() AND connections.id <> CONNECTION_ID()`,
  );
  return Number(row?.[0]);
}

/** A second server on the same database, to which several tills send sales until `stop` is called. */
async function aBusyServer({ owner, terminal_id, location_id, cash, products }: OpenShop) {
  const { address, process: server } = await startServer({
    ...process.env,
    PORT: String(await freePort()),
  });
  onTestFinished(() => void server.kill('SIGKILL'));
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${owner.token}` };
  const saleItems = [{ product_id: products[0], quantity: 1, unit_price: 1000 }];
  const sale = { location_id, terminal_id, payment_method_id: cash, total_amount: 1000, saleItems };
  /** Retries the same sale, as the connection may be lost while the server is frozen. */
  const sell = (body: string): Promise<Response> =>
    fetch(`${address}/api/pos-cash/sales`, { method: 'POST', headers, body }).catch(error => {
      if (server.signalCode) throw error;
      return sell(body);
    });
  const sent = new Set<string>();
  const answered = new Set<string>();
  let isSelling = true;
  const tills = Array.from({ length: TILLS }, async () => {
    while (isSelling) {
      const request_id = crypto.randomUUID();
      sent.add(request_id);
      const { ok } = await sell(JSON.stringify({ ...sale, request_id }));
      if (ok) answered.add(request_id);
    }
  });
  const stop = () => {
    isSelling = false;
    return Promise.all(tills);
  };
  return { server, sent, answered, stop };
}

test.runIf(db.dialect === 'mysql')(
  'a server that freezes during its sales does not block other servers, and no sale is stored twice',
  async () => {
    const shop = await anOpenShop({ products: [{ stock: STOCK }] });
    const { server, sent, answered, stop } = await aBusyServer(shop);
    const [rice = 0] = shop.products;
    await expect.poll(() => answered.size).toBeGreaterThan(TILLS);
    do {
      server.kill('SIGCONT');
      await pause(Math.random() * 50);
      server.kill('SIGSTOP');
    } while ((await countOpenTransactions()) < 3);

    // Each unanswered sale is sent again, to the server that still runs.
    const lost = [...sent].filter(request_id => !answered.has(request_id));
    const again = await Promise.all(lost.map(request_id => shop.sell(rice, 1, { request_id })));
    expect(again.map(({ status }) => status)).toEqual(lost.map(() => 201));

    server.kill('SIGCONT');
    await stop();
    const stored = await PosSale.count({ company_id: shop.company_id });
    expect(stored).toBe(new Set([...answered, ...lost]).size);
    expect(await shop.stockOf(rice)).toBe(STOCK - stored);
  },
);
