/*
 * Lets a shop change its prices at random and sell in between, then compares the selling report,
 * the product totals and the dashboard with what was charged. A shop is set up over the API, and a
 * set of deeds is returned that share one random pick and one list of sales. Prices come from the
 * client's own form and cart functions, so a server that calculates differently fails inside the
 * deed itself. The test sells once, runs sixty deeds one after another and reads the reports last.
 */
import { expect, test } from 'vitest';
import type {
  MeasurementUnit,
  Presentation,
  Product,
  ProductChoice,
} from '../../client/catalog/catalogTypes.ts';
import {
  valuesOf as formValuesOf,
  presentationBodyOf,
  priceForUnits,
} from '../../client/catalog/products/presentationForm.ts';
import {
  findPresentationPrices,
  type ProductValues,
  pricesOf,
  valuesOf,
} from '../../client/catalog/products/productForm.ts';
import { newLine } from '../../client/pos/bill/cart.ts';
import { readAmount, writeAmount, writeQuantity } from '../../client/shell/values/amounts.ts';
import { Company } from '../../server/model/access/company.ts';
import { roundMoney } from '../../shared/amounts.ts';
import { formatUnitPrice } from '../../shared/money.ts';
import { dice } from '../support/dice.ts';
import type { Reply } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

/** Goods by piece, gram, millilitre, pack and tray, with the sizes of their presentations. */
const GOODS = [
  { name: 'Pan', unit: 'und', sizes: [] },
  { name: 'Fríjol', unit: 'kg', sizes: [1, 0.001, 12.5] },
  { name: 'Aceite', unit: 'l', sizes: [1, 0.001] },
  { name: 'Gaseosa', unit: 'und', sizes: [6] },
  { name: 'Huevo', unit: 'und', sizes: [1, 30] },
];
/**
 * Each list mixes amounts below one, amounts with decimals and whole ones. The keys are also the
 * currencies that the shop accepts as its parameter.
 */
const PRICES = { COP: [0.4, 4.2, 350, 9800, 10_200], USD: [0.4, 1.54, 4.5, 12, 10.25] };

/**
 * Unwraps the data of a reply and throws on any status from 300, so a failed step stops the test
 * with the server's message and not with a missing value further on.
 */
const done = async (reply: Promise<Reply>) => {
  const { status, body } = await reply;
  if (status >= 300) throw new Error(`${status} ${body.message}`);
  return body.data;
};

/** A shop that changes its catalog and sells, with the client's own code for prices. */
async function aChangingShop(currency: keyof typeof PRICES, seed: number) {
  // All later choices come from this one pick, including the order of the deeds, so one more call
  // of it can change the whole course of a seed.
  const pick = dice(seed);
  const shop = await anOpenShop({ products: [] });
  const { owner, company_id, location_id } = shop;
  // Set before the first product exists, so that no price is stored under another currency.
  await Company.update({ currency }, { company_id });
  const get = (path: string) => done(owner.get(`/api${path}`));
  // Text as a user would type it. Callers that need a number pass it through readAmount.
  const aPrice = () => writeAmount(pick(...PRICES[currency]));
  const presentationsOf = (id: number): Promise<Presentation[]> =>
    get(`/product-presentations/by-product/${id}`);

  const products: number[] = [];
  for (const { name, unit, sizes } of GOODS) {
    const selling_price = readAmount(aPrice());
    const { product_id } = await done(owner.post('/api/products', { name, unit, selling_price }));
    const product: Product = await get(`/products/${product_id}`);
    for (const size of sizes) {
      // Where no price is proposed, the user has to type one.
      const sale_price = readAmount(priceForUnits(product, writeQuantity(size)) || aPrice());
      // The name has to be unique within a product, such as "12.5 kg", because a change finds its
      // presentations by name.
      const form = { product_id, name: `${size} ${unit}`, equivalence_units: size, sale_price };
      await done(owner.post('/api/product-presentations', form));
    }
    // A million base units, while one sale asks for at most 1500 trays of 30, which is 45,000.
    const arrival = { movement_type: 'IN', reference_type: 'OPENING_STOCK', quantity: 1e6 };
    await done(owner.post('/api/stockMovements', { product_id, location_id, ...arrival }));
    products.push(product_id);
  }
  // None of the goods uses this unit, so a change of unit can also lead to one that no product
  // started with. It is created before the units are read, to be among them.
  await done(owner.post('/api/measurement-units', { name: 'Botella', symbol: 'bot' }));
  const units: MeasurementUnit[] = await get('/measurement-units');
  const sales: { sale_id: number; price: number; amount: number; cost: number }[] = [];

  /** Changes a product as its form does. A presentation has the price that the form names, or else its previous one. */
  const change = async (typed: Partial<ProductValues>) => {
    const path = `/products/${pick(...products)}`;
    const stored: Product = await get(path);
    // Typed values replace the stored ones. Whatever is not typed goes back as the form read it.
    const values = { ...valuesOf(stored), ...typed };
    // Needs the product as it was before the change, so it runs ahead of the request.
    const { changed } = findPresentationPrices(stored, values, units);
    const before = await presentationsOf(stored.product_id);
    const { cost_price, selling_price } = pricesOf(values);
    const { inventory_unit_id } = values;
    // The body says nothing about presentations, so the server has to reach by itself the prices
    // that the form has predicted.
    await done(owner.put(`/api${path}`, { cost_price, selling_price, inventory_unit_id }));
    const expected = before.map(
      ({ name, sale_price }) => changed.find(each => each.name === name)?.sale_price ?? sale_price,
    );
    const after = await presentationsOf(stored.product_id);
    // Compares by position, so both reads have to list the presentations in the same order.
    expect(after.map(({ sale_price }) => sale_price)).toEqual(expected);
  };

  /** Sets a price in the form of the presentations, which sends all of them. */
  const setPrice = async () => {
    const product_id = pick(...products);
    const values = formValuesOf({
      product: await get(`/products/${product_id}`),
      presentations: await presentationsOf(product_id),
    });
    // The row is changed in place, so the new price is both in the bodies that are sent and in the
    // values that are expected.
    const row = pick(...values.presentations);
    row.sale_price = aPrice();
    const presentations = values.presentations.map(presentationBodyOf);
    const stored: Presentation[] = await done(
      owner.put('/api/product-presentations/bulk', { product_id, presentations }),
    );
    expect(stored.map(({ sale_price }) => writeAmount(sale_price))).toEqual(
      values.presentations.map(({ sale_price }) => sale_price),
    );
  };

  const sell = async () => {
    const shelf: ProductChoice[] = await get(`/products/dropdown/all?location_id=${location_id}`);
    const product = pick(...shelf);
    // A product that brings no presentations is sold as it is: the choice is undefined, and the
    // cost below then counts one base unit for each piece.
    const presentation = pick(...(product.presentations ?? [undefined]));
    const price = newLine(product, presentation).unit_price ?? Number.NaN;
    // Only digits, points and commas are kept, and reading them back must give the exact price. A
    // unit price that is rounded for display would fail here.
    expect(readAmount(formatUnitPrice(price, currency).replace(/[^\d.,]/g, ''))).toBe(price);
    const quantity = pick(2, 25, 1500);
    const line = { product_id: product.product_id, presentation_id: presentation?.presentation_id, quantity };
    // Rounded after the multiplication and not before: 25 at 4.2 make 105, while a price rounded
    // to 4 would make 100.
    const amount = roundMoney(quantity * price);
    const saleItems = [{ ...line, unit_price: price }];
    const { sale } = await done(shop.sell(product.product_id, quantity, { saleItems, total_amount: amount }));
    // With a cost of 12 for an egg, 25 trays of 30 cost 25 × 30 × 12 = 9000. A missing cost counts
    // as 0.
    const cost = quantity * (presentation?.equivalence_units ?? 1) * (product.cost_price ?? 0);
    // Price and cost are kept as they were at the sale, so later changes must not alter what the
    // reports say about it.
    sales.push({ sale_id: sale.sale_id, price, amount, cost });
  };

  // Selling stands twice in the list and so has two of the six chances.
  return {
    ...{ company_id, get, pick, sales, sell },
    deeds: [
      sell,
      sell,
      () => change({ selling_price: aPrice() }),
      setPrice,
      () => change({ cost_price: pick('', aPrice()) }),
      () => change({ selling_price: aPrice(), inventory_unit_id: String(pick(...units).unit_id) }),
    ],
  };
}

test.each([
  { currency: 'COP', seed: 1 },
  { currency: 'USD', seed: 3 },
] as const)(
  'however prices in $currency change, every screen shows what was charged',
  async ({ currency, seed }) => {
    const { deeds, pick, sell, sales, get, company_id } = await aChangingShop(currency, seed);
    // One certain sale, as the comparisons below would prove little with an empty list.
    await sell();
    // One deed at a time, because a change compares what it read before and after its own request.
    for (let step = 0; step < 60; step += 1) await pick(...deeds)();

    // At most 61 sales fit into the limit of 100, and the ascending order is that in which they
    // were added to the list.
    const report = `/reports/selling-report?company_id=${company_id}&sortBy=order_id&sortOrder=ASC&limit=100`;
    expect(await get(report)).toMatchObject(
      sales.map(({ sale_id, price, amount }) => ({
        order_id: sale_id,
        unit_price: price,
        total_price: amount,
      })),
    );
    // Adds up unrounded values and rounds once at the end, which also removes the small errors of
    // floating-point sums.
    const sumOf = (read: (sale: (typeof sales)[number]) => number) =>
      roundMoney(sales.reduce((sum, sale) => sum + read(sale), 0));
    const { totals } = await get(`/reports/selling-report/products?company_id=${company_id}`);
    expect(totals).toMatchObject({ revenue: sumOf(sale => sale.amount), orders: sales.length });
    const always = 'type=range&startDate=2020-01-01&endDate=2099-12-31';
    expect(await get(`/dashboard/admin/stats?${always}`)).toMatchObject({
      salesAmount: sumOf(sale => sale.amount),
      profitAmount: sumOf(sale => sale.amount - sale.cost),
    });
  },
);
