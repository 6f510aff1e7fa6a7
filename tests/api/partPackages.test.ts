/*
 * Checks that stock kept in packs can be sold piece by piece without rounding ever gaining or
 * losing a piece. A helper sets up a shop with two places and a ledger of whole pieces, then sends
 * randomly chosen sales, changes, cancellations and moves to the server. The ledger predicts
 * whether there is enough for each sale, change or move, the reply must agree, and only then is
 * the ledger updated. Every run ends by selling out, when the server's stock must be exactly zero.
 * The last test calls the stock service directly.
 */
import { expect, test } from 'vitest';
import type { ProductChoice } from '../../client/catalog/catalogTypes.ts';
import { exceedsStock, newLine } from '../../client/pos/bill/cart.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { addStock, findStock, takeStock } from '../../server/services/catalog/stockService.ts';
import { roundQuantity } from '../../shared/amounts.ts';
import { dice } from '../support/dice.ts';
import { aShop } from '../support/shop.ts';

const COUNTS = [1, 1, 2, 3, 5, 8, 13, 40] as const;

/**
 * An order in loose pieces and whole packs, which countOf reduces to one number of pieces.
 */
interface Order {
  pieces: number;
  packs: number;
}

/** A shop that stocks packs and also sells the pieces in them, with a ledger that counts pieces. */
async function aShopOfPacks(seed: number, inPack: number, size = roundQuantity(1 / inPack)) {
  const pick = dice(seed);
  const shop = await aShop({ products: [{ stock: 0 }] });
  const { owner, company_id, location_id, cash } = shop;
  const [product_id = 0] = shop.products;
  // The two places carry the ledger: their pieces are whole numbers, so the expected count has no
  // rounding of its own.
  const counter = { location_id, pieces: 0 };
  const store = { ...(await Location.create({ company_id, name: 'Bodega' })), pieces: 0 };
  const form = { product_id, name: 'Pieza', equivalence_units: size, sale_price: 100 };
  const { presentation_id } = (await owner.post('/api/product-presentations', form)).body.data;
  const sales: (Order & { sale_id: number })[] = [];

  // With 6 in a pack, an order of 2 pieces and 1 pack counts as 8.
  const countOf = ({ pieces, packs }: Order) => pieces + packs * inPack;
  /** Moves pieces if the place has them, and requires that the server decides the same. */
  const move = async (place: typeof counter, change: number) => {
    const isEnough = place.pieces + change >= 0;
    const { status } = await owner.post('/api/stockMovements', {
      product_id,
      location_id: place.location_id,
      quantity: roundQuantity(Math.abs(change) / inPack),
      movement_type: change > 0 ? 'IN' : 'OUT',
      reference_type: 'TRANSFER',
      description: 'Traslado',
    });
    expect(status).toBe(isEnough ? 201 : 400);
    if (isEnough) place.pieces += change;
    return isEnough;
  };
  const transfer = async () => {
    const pieces = pick(...COUNTS);
    const [from, to] = pick([counter, store] as const, [store, counter] as const);
    // Pieces arrive only if they could leave the other place; otherwise a refused move would
    // create stock.
    if (await move(from, -pieces)) await move(to, pieces);
  };

  // The payment equals the sum of the lines: 3 pieces and 2 packs cost 300 + 2000 = 2300. Lines
  // with quantity 0 are dropped, because the server refuses them.
  const saleOf = ({ pieces, packs }: Order) => ({
    location_id,
    payments: [{ payment_method_id: cash, amount: pieces * 100 + packs * 1000 }],
    saleItems: [
      { product_id, presentation_id, quantity: pieces, unit_price: 100 },
      { product_id, quantity: packs, unit_price: 1000 },
    ].filter(({ quantity }) => quantity > 0),
  });
  /** True if the sale screen accepts so many pieces. */
  const isOffered = async (pieces: number) => {
    const { body } = await owner.get(`/api/products/dropdown/all?location_id=${location_id}`);
    const [choice]: ProductChoice[] = body.data;
    // A product that is missing from the list counts as not offered.
    return choice
      ? !exceedsStock({ ...newLine(choice, choice.presentations?.[0]), quantity: pieces })
      : false;
  };
  const sell = async (pieces: number, packs = 0) => {
    const order = { pieces, packs };
    const isEnough = countOf(order) <= counter.pieces;
    // The screen is asked only about loose pieces, as isOffered checks a single line of the piece
    // presentation.
    if (packs === 0) expect(await isOffered(pieces)).toBe(isEnough);
    const { status, body } = await owner.post('/api/pos-sales', saleOf(order));
    expect(status).toBe(isEnough ? 201 : 400);
    if (!isEnough) return;
    counter.pieces -= countOf(order);
    sales.push({ ...order, sale_id: body.data.sale_id });
  };
  const change = async () => {
    const sale = sales.at(-1);
    if (!sale) return;
    const order = pick(
      { ...sale, pieces: sale.pieces + 1 },
      { pieces: inPack, packs: 0 },
      { pieces: 0, packs: 1 },
    );
    // Only the difference counts: changing 8 pieces into one pack of 6 gives -2, which puts 2 back
    // on the counter.
    const more = countOf(order) - countOf(sale);
    const isEnough = more <= counter.pieces;
    const { status } = await owner.put(`/api/pos-sales/${sale.sale_id}`, saleOf(order));
    expect(status).toBe(isEnough ? 200 : 400);
    if (!isEnough) return;
    counter.pieces -= more;
    // Replaces the amounts and keeps sale_id, so a later cancellation returns what the sale holds
    // by then.
    Object.assign(sale, order);
  };
  const cancel = async () => {
    const sale = sales.pop();
    if (!sale) return;
    await owner.post(`/api/pos-sales/${sale.sale_id}/cancel`);
    counter.pieces += countOf(sale);
  };

  return {
    act: () =>
      pick<() => unknown>(
        () => sell(pick(...COUNTS)),
        () => sell(pick(...COUNTS), pick(0, 1, 2)),
        () => move(counter, pick(1, 2, 3) * inPack),
        change,
        cancel,
        transfer,
      )(),
    /** Sells most pieces at once, and the last ones one by one. */
    async sellOut() {
      // What is in the store leaves stock altogether, so only the counter has to be sold out.
      if (store.pieces > 0) await move(store, -store.pieces);
      if (counter.pieces > 5) await sell(counter.pieces - 5);
      // The loop includes 0, so after the last piece one more sale is tried and must be refused.
      for (let left = counter.pieces; left >= 0; left -= 1) await sell(1);
      expect(await shop.stockOf(product_id)).toBe(0);
    },
    deleteProduct: () => owner.delete(`/api/products/${product_id}`),
  };
}

// Rounded sizes do not add up to a pack: six pieces of 0.1667 make 1.0002, yet all six must be
// sellable.
test.each([
  // The size as users type it.
  { inPack: 6, seed: 1, size: 0.1667 },
  { inPack: 30, seed: 2 },
  { inPack: 144, seed: 3 },
  { inPack: 750, seed: 4 },
])('of packs of $inPack, exactly the pieces in them are sold', async ({ inPack, seed, size }) => {
  const { act, sellOut, deleteProduct } = await aShopOfPacks(seed, inPack, size);
  // The second day starts from empty stock but keeps the earlier sales, which can still be changed
  // or cancelled.
  for (let day = 0; day < 2; day += 1) {
    for (let step = 0; step < 40; step += 1) await act();
    await sellOut();
  }
  expect((await deleteProduct()).status).toBe(200);
});

test('selling fractions of a package leaves no remainder in stock, even after refills', async () => {
  const { products, location_id } = await aShop({ products: [{ stock: 1 }] });
  const shelf = { product_id: products[0] as number, location_id };
  // Thirty eggs of 0.033333 take 0.99999, so each tray would leave 0.00001 behind if the remainder
  // were kept.
  for (let tray = 0; tray < 3; tray += 1) {
    await addStock(shelf, 1);
    for (let egg = 0; egg < 30; egg += 1) await takeStock(shelf, 0.033333);
  }
  expect(await findStock(shelf)).toBe(1);
});
