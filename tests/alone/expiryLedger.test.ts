import { expect, test, vi } from 'vitest';
import { migrateLots } from '../../server/migrations/migrateLots.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { StockLot } from '../../server/model/catalog/stockLot.ts';
import { StockMovement } from '../../server/model/catalog/stockMovement.ts';
import { Upgrade } from '../../server/model/upgrade.ts';
import { businessDay } from '../../server/utils/businessTime.ts';
import { freezeClock } from '../support/clock.ts';
import { dice, type Pick } from '../support/dice.ts';
import { aSale } from '../support/sales.ts';
import { signIn } from '../support/server.ts';
import { aShop, type Shop } from '../support/shop.ts';

const DAY_MS = 86_400_000;
const STEPS = 120;
/** For more weeks: LEDGER_SEEDS=500 npm test -- expiryLedger */
const SEEDS = Array.from({ length: Number(process.env.LEDGER_SEEDS ?? 2) }, (_, index) => index + 1);

interface Delivery {
  number: number;
  size: number;
  /** Expiry date; empty if there is none. */
  day: string;
}

/** The single pieces at a location. Each is represented by its delivery. */
class Shelf {
  pieces: Delivery[] = [];
  readonly location_id: number;

  constructor(location_id: number) {
    this.location_id = location_id;
  }

  get #deliveries() {
    const latestFirst = this.pieces.toSorted((a, b) => b.number - a.number);
    return [...Map.groupBy(latestFirst, piece => piece)];
  }

  get earliestDay() {
    return firstToExpire(this.pieces)[0]?.day || undefined;
  }

  get expired() {
    return this.pieces.filter(({ day }) => day && day < businessDay());
  }

  /** Deliveries of which exactly this number is left, the whole ones first. */
  deliveriesLeaving(count: number) {
    const exact = this.#deliveries.filter(([, pieces]) => pieces.length === count);
    const isWhole = ([{ size }]: [Delivery, Delivery[]]) => size === count;
    return [...exact.filter(isWhole), ...exact.filter(each => !isWhole(each))].map(([, pieces]) => pieces);
  }

  /** Pieces that a person takes out. */
  chooseByHand(quantity: number) {
    const exact = this.deliveriesLeaving(quantity);
    const corrected = exact.find(([piece]) => piece && this.expired.includes(piece)) ?? exact[0];
    if (corrected) return corrected;
    const { expired } = this;
    const first =
      expired.length >= quantity
        ? firstToExpire(expired).reverse()
        : this.#deliveries.flatMap(([, pieces]) => pieces);
    return first.slice(0, quantity);
  }

  /** Pieces that a person carries to another shelf. */
  chooseToMove(quantity: number) {
    const { expired } = this;
    const fresh = this.pieces.filter(piece => !expired.includes(piece));
    return [...firstToExpire(fresh), ...firstToExpire(expired)].slice(0, quantity);
  }

  remove(pieces: readonly Delivery[]) {
    for (const piece of pieces) this.pieces.splice(this.pieces.indexOf(piece), 1);
  }
}

const firstToExpire = (pieces: readonly Delivery[]) =>
  pieces.toSorted((a, b) => (a.day || '9999').localeCompare(b.day || '9999') || a.number - b.number);

/** Random actions with the first product of a shop. Each books what happens on the shelves. */
function actionsOn(shelves: readonly Shelf[], shop: Shop, pick: Pick) {
  const { owner, cash, products } = shop;
  const product_id = products[0];
  const sales: { sale_id: number; shelf: Shelf; pieces: Delivery[] }[] = [];
  let deliveries = 0;
  const book = async ({ location_id }: Shelf, movement_type: string, quantity: number, more: object = {}) => {
    const movement = { product_id, location_id, movement_type, quantity, reference_type: 'ADJUSTMENT' };
    const reply = await owner.post('/api/stockMovements', { ...movement, description: 'Conteo', ...more });
    expect(reply.status).toBe(201);
  };
  const deliver = async (shelf: Shelf, size: number, day: string, reference_type = 'ORDER_PURCHASE') => {
    await book(shelf, 'IN', size, { expiration_date: day, reference_type });
    deliveries += 1;
    shelf.pieces.push(...Array(size).fill({ number: deliveries, size, day }));
  };
  const takeOut = async (shelf: Shelf, quantity: number) => {
    if (quantity === 0 || shelf.pieces.length < quantity) return;
    const pieces = shelf.chooseByHand(quantity);
    await book(shelf, 'OUT', quantity);
    shelf.remove(pieces);
  };
  const goods = (quantity: number) => ({
    saleItems: [{ product_id, quantity, unit_price: 1000 }],
    payments: [{ payment_method_id: cash, amount: quantity * 1000 }],
    total_amount: quantity * 1000,
  });
  return {
    async deliver(shelf: Shelf, quantity: number) {
      const days = pick(undefined, 0, 2, 5, 9, 20);
      const day = days === undefined ? '' : new Date(Date.now() + days * DAY_MS).toISOString().slice(0, 10);
      await deliver(shelf, quantity, day);
    },
    async sell(shelf: Shelf, quantity: number) {
      const { location_id } = shelf;
      if (shelf.pieces.length < quantity) return;
      const { body } = await owner.post('/api/pos-sales', aSale(shop, { location_id, ...goods(quantity) }));
      const pieces = firstToExpire(shelf.pieces).slice(0, quantity);
      shelf.remove(pieces);
      sales.push({ sale_id: body.data.sale_id, shelf, pieces });
    },
    async changeSale(_: Shelf, quantity: number) {
      const sale = pick(...sales.slice(-4));
      if (!sale || sale.shelf.pieces.length + sale.pieces.length < quantity) return;
      expect((await owner.put(`/api/pos-sales/${sale.sale_id}`, goods(quantity))).status).toBe(200);
      const { shelf, pieces } = sale;
      const more = firstToExpire(shelf.pieces).slice(0, Math.max(quantity - pieces.length, 0));
      const returned = Math.max(pieces.length - quantity, 0);
      shelf.remove(more);
      shelf.pieces.push(...firstToExpire(pieces).slice(0, returned));
      sale.pieces = [...firstToExpire(pieces).slice(returned), ...more];
    },
    async cancelSale() {
      const sale = pick(...sales.slice(-4));
      if (!sale) return;
      expect((await owner.post(`/api/pos-sales/${sale.sale_id}/cancel`)).status).toBe(200);
      sale.shelf.pieces.push(...sale.pieces);
      sales.splice(sales.indexOf(sale), 1);
    },
    takeOut,
    throwExpiredAway: (shelf: Shelf) => takeOut(shelf, shelf.expired.length),
    /** Goods are missing in a count, and found again. */
    async recount(shelf: Shelf, quantity: number) {
      if (shelf.pieces.length < quantity || shelf.deliveriesLeaving(quantity).length > 0) return;
      await book(shelf, 'OUT', quantity);
      await book(shelf, 'IN', quantity);
    },
    /** Goods of another product are booked, and taken out again. */
    async correct(shelf: Shelf, quantity: number) {
      if (shelf.deliveriesLeaving(quantity).length > 0) return;
      await book(shelf, 'IN', quantity, { reference_type: 'ORDER_PURCHASE' });
      await book(shelf, 'OUT', quantity);
    },
    async move(shelf: Shelf, quantity: number) {
      if (shelf.pieces.length < quantity) return;
      const pieces = shelf.chooseToMove(quantity);
      await book(shelf, 'OUT', quantity, { reference_type: 'TRANSFER' });
      shelf.remove(pieces);
      const target = shelves.find(other => other !== shelf) as Shelf;
      for (const [day, some] of Map.groupBy(pieces, piece => piece.day)) {
        await deliver(target, some.length, day, 'TRANSFER');
      }
    },
  };
}

/** Removes the lots, which earlier versions did not store, and updates the shop. */
async function updateFromEarlierVersion() {
  await StockLot.destroy({});
  await StockMovement.update({ lots: null }, {});
  await Upgrade.destroy({ name: 'lots in stock' });
  await migrateLots();
}

test.each(SEEDS)(
  'after weeks of random movements, the earliest date on the shelf is listed (%i)',
  async seed => {
    freezeClock();
    const pick = dice(seed);
    const shop = await aShop({ products: [{ stock: 0 }] });
    const { company_id, location_id, owner } = shop;
    const storeroom = await Location.create({ company_id, name: 'Bodega' });
    const shelves = [new Shelf(location_id), new Shelf(storeroom.location_id)];
    const actions = actionsOn(shelves, shop, pick);
    const names = Object.keys(actions) as (keyof typeof actions)[];
    const diary: string[] = [];
    for (let step = 1; step <= STEPS; step += 1) {
      if (step % 5 === 0) {
        vi.setSystemTime(Date.now() + DAY_MS);
        // Sign-ins expire.
        Object.assign(owner, await signIn(owner.email, owner.password));
      }
      if (step === STEPS / 2) await updateFromEarlierVersion();
      const name = pick(...names, 'deliver', 'sell', 'sell', 'sell');
      const [shelf, quantity] = [pick(...shelves), pick(1, 2, 3, 4, 5, 6, 12)];
      await actions[name](shelf, quantity);
      diary.push(`${name} ${quantity} at ${shelf.location_id}`);
      const { body } = await owner.get('/api/stockMovements/expiring?days=36500');
      const listed = shelves.map(place => {
        const lot = body.data.find((each: Shelf) => each.location_id === place.location_id);
        return lot?.expiration_date;
      });
      expect({ diary, listed }).toEqual({ diary, listed: shelves.map(({ earliestDay }) => earliestDay) });
    }
  },
);
