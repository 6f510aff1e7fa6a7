/*
 * Tests the AI analyses over HTTP while a simulated language model receives the questions. A test
 * sets model.says for the content of a normal answer, or model.answers to write the raw response
 * itself, then sends a request as the owner and compares the reply with what model.asked recorded.
 * The table CASES drives three tests for each path: good findings, trouble with the key, and an
 * answer that never ends. Later tests check the figures in the prompts, the caches and the limits
 * per company. The model object is shared, so the tests rely on the reset before each one and
 * cannot run side by side.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { BusyError } from '../../server/lib/errors.ts';
import { runAsCaller } from '../../server/lib/fairSemaphore.ts';
import { CrossSellCache, ForecastCache, PriceOptimizationCache } from '../../server/model/analysisCaches.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { Log } from '../../server/model/log.ts';
import { bootstrapDatabase } from '../../server/services/databaseBootstrap.ts';
import { chatCompletion } from '../../server/services/openaiService.ts';
import { aBusyShop, type BusyShop } from '../support/busyShop.ts';
import { freezeClock } from '../support/clock.ts';
import { aLanguageModel } from '../support/languageModel.ts';
import { createSale } from '../support/sales.ts';
import { aColleague, signIn } from '../support/server.ts';
import { aShop, type Shop } from '../support/shop.ts';

/**
 * Started once for the whole file. Its address is only known now, which is why the environment is
 * stubbed in beforeEach and not at the top.
 */
const model = await aLanguageModel();
afterAll(model.close);

const KEY = 'sk-secret';

beforeEach(() => {
  // Empties the same array instead of replacing it, so that counts of model calls start at 0 in
  // each test. The field says is not reset: a test that needs a usable answer has to set it.
  model.asked.length = 0;
  model.answers = undefined;
  vi.stubEnv('OPENAI_BASE_URL', model.url);
  vi.stubEnv('OPENAI_API_KEY', KEY);
});
afterEach(() => {
  vi.unstubAllEnvs();
  // Needed because later tests replace AbortSignal.timeout and the upsert of two caches. If the
  // shortened timeout stayed, requests of the next tests would be cut off after a fraction of a
  // second.
  vi.restoreAllMocks();
});

/**
 * An id that none of the shop's products has. The model returns it to show that invented products
 * are dropped, and one test also sends it as the id of a foreign company.
 */
const STRANGER = 987_654;
const NO_KEY =
  "OpenAI API key not found. Configure the 'open_ai_api_key' setting or OPENAI_API_KEY in the backend environment.";
/**
 * The analyses word the same trouble differently, some with a prefix or the ending "in settings.",
 * so the cases build their texts from these parts.
 */
const CHECK = 'Error connecting to AI service. Please check your OpenAI API key configuration';
const CHECK_SHORTLY = 'Error connecting to AI service. Check OpenAI API key';

interface Case {
  path: string;
  /**
   * A function, as the product ids exist only after the shop was created. The answer mixes usable
   * values with wrong types, unknown products and missing fields.
   */
  says: (shop: BusyShop) => object;
  /**
   * Compared with toMatchObject: fields left out here are not checked, but arrays must have
   * exactly the given length, so an entry that should have been dropped makes the test fail.
   */
  finds: (shop: BusyShop) => object;
  /** Responses without an API key, with a refused key, and after an unusable answer of the model. */
  withoutKey: [status: number, message: string];
  /**
   * Also the expected reply if the model reports an exhausted credit or does not finish its answer
   * in time.
   */
  withRefusedKey: [status: number, message: string];
  withNonsense: [status: number, message: string];
}

const CASES: Case[] = [
  {
    path: '/api/forecast',
    // Rice comes twice, and the first entry counts: 120, not 1. The text '250' is read as a
    // number, while 'many' becomes null. The confidence 'high' is accepted in small letters, and
    // an unknown risk gives no indicator.
    says: ({ rice, coffee }) => ({
      forecasts: [
        { product_id: STRANGER, forecast_30: 5 },
        { product_id: rice, forecast_30: 120, forecast_60: '250', forecast_90: 'many', risk: 'STOCKOUT' },
        { product_id: coffee, forecast_30: null, confidence: 'high', risk: 'who knows' },
        { product_id: rice, forecast_30: 1 },
      ],
      summary: { stockout_count: 1, overstock_count: 'none' },
    }),
    // The figures for rice follow from the forecast of 120 for 30 days: 120 / 30 = 4 a day, so 94
    // pieces last 23.5 days, rounded up to 24. The reorder point is 120 * 1.2 = 144, and 144 - 94
    // = 50 pieces are to be ordered. Coffee has no forecast for 30 days, so its days of inventory
    // are null and not 0.
    finds: ({ rice, coffee }) => ({
      historical_period_days: 365,
      forecasts: [
        {
          product_id: rice,
          product_name: 'Arroz',
          current_inventory: 94,
          available_inventory: 94,
          forecast_30_days: { predicted_quantity: 120, daily_average: 4 },
          forecast_60_days: { predicted_quantity: 250 },
          forecast_90_days: { predicted_quantity: null, daily_average: null },
          confidence: null,
          risk_indicators: ['STOCKOUT_RISK'],
          days_of_inventory: 24,
          reorder_point: 144,
          recommended_reorder_quantity: 50,
          historical_avg_monthly_sales: 6,
        },
        { product_id: coffee, confidence: 'HIGH', risk_indicators: [], days_of_inventory: null },
      ],
      summary: {
        total_products_analyzed: 2,
        products_with_stockout_risk: 1,
        products_with_overstock_risk: 0,
      },
    }),
    withoutKey: [400, `Error generating demand forecast: ${NO_KEY}`],
    withRefusedKey: [400, `${CHECK} in settings.`],
    withNonsense: [400, `${CHECK} in settings.`],
  },
  {
    path: '/api/price-optimization',
    // The change of revenue is the text 'up', which cannot be read as a number. It becomes null,
    // while the rest of the recommendation is kept.
    says: ({ rice }) => ({
      recommendations: [
        { product_id: STRANGER, recommended_price: 1 },
        { product_id: rice, recommended_price: 1100, expected_revenue_change_pct: 'up', note: 'Sube poco' },
      ],
    }),
    // Name and current price come from the shop, as the model's answer contains neither.
    finds: ({ rice }) => ({
      recommendations: [
        {
          product_id: rice,
          product_name: 'Arroz',
          current_price: 1000,
          recommended_price: 1100,
          expected_revenue_change_pct: null,
          note: 'Sube poco',
        },
      ],
    }),
    withoutKey: [400, `${CHECK_SHORTLY} in settings.`],
    withRefusedKey: [400, `${CHECK_SHORTLY} in settings.`],
    withNonsense: [400, `${CHECK_SHORTLY} in settings.`],
  },
  {
    path: '/api/cross-sell',
    // The second pair names two real products, but they were not bought together, so it is dropped
    // although both ids are valid. Of the bundles, one contains an unknown product and one is not
    // even an object.
    says: ({ rice, coffee, candles }) => ({
      suggestions: [
        { product_a: rice, product_b: coffee, affinity: 0.9, suggestion: 'Café con arroz' },
        { product_a: rice, product_b: candles, suggestion: 'Nobody buys these together' },
      ],
      bundles: [{ products: [coffee, rice], label: 'Almuerzo' }, { products: [rice, STRANGER] }, 'nonsense'],
    }),
    // A bundle with an unknown product disappears as a whole instead of being shortened to the
    // known ones. The names follow the order of the ids in the bundle, here coffee before rice.
    finds: ({ rice, coffee }) => ({
      suggestions: [
        {
          product_a: rice,
          product_b: coffee,
          product_a_name: 'Arroz',
          product_b_name: 'Café',
          affinity: 0.9,
          suggestion: 'Café con arroz',
          expected_aov_lift_pct: null,
        },
      ],
      bundles: [{ products: [coffee, rice], product_names: ['Café', 'Arroz'], label: 'Almuerzo' }],
    }),
    withoutKey: [400, NO_KEY],
    withRefusedKey: [400, `${CHECK_SHORTLY}.`],
    withNonsense: [400, `${CHECK_SHORTLY}.`],
  },
  {
    path: '/api/product-performance',
    // The model rates only coffee and leaves out rice. Its roi_score is an array, which counts as
    // 0.
    says: ({ coffee }) => ({
      performance: [{ product_id: coffee, star_rating: 'star', roi_score: [], recommendation: 'Pide más' }],
      insights: { star_count: 1 },
    }),
    // Revenue and profit are computed from the sales, not taken from the model: 20,000 of 26,000
    // in total is 76.92 %, and 8000 of 20,000 is a margin of 40 %. Rice is listed although the
    // model said nothing about it, with the neutral rating AVERAGE and an empty recommendation.
    finds: ({ rice, coffee }) => ({
      products: [
        {
          product_id: coffee,
          revenue: 20_000,
          profit: 8000,
          margin: 40,
          quantity: 4,
          order_count: 2,
          revenue_pct: 76.92,
          velocity: 0.01,
          star_rating: 'STAR',
          roi_score: 0,
          recommendation: 'Pide más',
        },
        { product_id: rice, revenue: 6000, star_rating: 'AVERAGE', recommendation: '' },
      ],
      insights: { star_count: 1 },
    }),
    withoutKey: [400, `Error generating performance analysis: ${NO_KEY}`],
    withRefusedKey: [400, `${CHECK}.`],
    withNonsense: [500, 'Internal server error while generating analysis'],
  },
  {
    path: '/api/slow-moving',
    // The summary is wrong on purpose: seven products and a capital of 1,000,000 do not fit the
    // single alert that remains. The action consists of blanks only, which counts as missing.
    says: ({ candles }) => ({
      alerts: [
        { product_id: candles, days_of_inventory: 'long', action: '  ' },
        { product_id: STRANGER, risk: 'DEAD' },
      ],
      summary: { count: 7, capital_locked: 1_000_000 },
    }),
    // Count and capital are computed again from the alerts that are kept: 30 pieces for 15,000,
    // which is 500 a piece. The candles did not sell, so their days of inventory are the cap of
    // 9999, and the days since the last sale equal the analysed period of 180. A standard text
    // replaces the blank action.
    finds: ({ candles }) => ({
      analysis_days: 180,
      alerts: [
        {
          product_id: candles,
          available: 30,
          days_of_inventory: 9999,
          days_since_last_sale: 180,
          risk: 'DEAD',
          action: 'Discount 20-40%, bundle, promote clearance.',
        },
      ],
      summary: { count: 1, capital_locked: 15_000 },
    }),
    withoutKey: [500, 'Failed to generate slow-moving alerts'],
    withRefusedKey: [500, 'Failed to generate slow-moving alerts'],
    withNonsense: [500, 'Failed to generate slow-moving alerts'],
  },
  {
    path: '/api/stockout-impact',
    // One recovery action is a number, and the count of critical products is a text under a
    // slightly different name than in the response.
    says: ({ coffee }) => ({
      impacts: [
        {
          product_id: coffee,
          lost_revenue: 5000,
          customer_impact_score: 'HIGH',
          recovery_actions: ['Pedir', 7],
        },
        { product_id: STRANGER, lost_revenue: 9 },
      ],
      summary: { total_lost_revenue: 5000, critical_product_count: 'x' },
    }),
    // The number is removed from the actions, while the text beside it stays. The unusable count
    // becomes 0. What the model left out is either null, as the frequency, or has a default, as
    // the potential of 10 %.
    finds: ({ coffee }) => ({
      analysis_period_days: 90,
      impacts: [
        {
          product_id: coffee,
          lost_revenue: 5000,
          stockout_frequency: null,
          stockout_days: 1,
          customer_impact_score: 'HIGH',
          recovery_actions: ['Pedir'],
          recovery_potential_percentage: 10,
        },
      ],
      summary: { total_products_affected: 1, total_lost_revenue: 5000, critical_products_count: 0 },
    }),
    withoutKey: [400, `Error generating impact analysis: ${NO_KEY}`],
    withRefusedKey: [400, `${CHECK} in settings.`],
    withNonsense: [500, 'Internal server error while generating analysis'],
  },
];

test.each(CASES)(
  "$path returns the model's findings about the products of the company",
  async ({ path, says, finds }) => {
    const shop = await aBusyShop();
    model.says = says(shop);
    // Both requests start before an answer is cached. They must share one call to the model, as
    // the check of model.asked below allows only one for all three requests.
    const [first, second] = await Promise.all([shop.owner.get(path), shop.owner.get(path)]);
    expect(first).toMatchObject({ status: 200, body: { data: finds(shop) } });
    expect(second.body).toEqual(first.body);
    // The owner asks for a foreign company. The same generated_at shows that the parameter neither
    // changes the company nor leads to a separate cache entry.
    const later = await shop.owner.get(`${path}?company_id=${STRANGER}`);
    expect(later.body.data.generated_at).toBe(first.body.data.generated_at);
    // As an array must match in length, this also proves that the model was asked once. The empty
    // object only demands that a second message exists.
    expect(model.asked).toMatchObject([
      {
        key: KEY,
        body: {
          model: 'gpt-4o-mini',
          response_format: { type: 'json_object' },
          messages: [{ role: 'system' }, {}],
        },
      },
    ]);
    // Each of the three requests logs two rows: one for the request and one for the analysis found.
    expect(await Log.count({ user_id: shop.owner.user.user_id, action: 'view' })).toBe(6);
  },
);

test.each(CASES)(
  '$path names the problem with the API key, and neither shows nor logs the key',
  async ({ path, withoutKey, withRefusedKey, withNonsense }) => {
    // Only watches console.error, which still prints. The recorded calls are searched for keys at
    // the end.
    const printed = vi.spyOn(console, 'error');
    const shop = await aBusyShop();
    const ask = async () => {
      const { status, body } = await shop.owner.get(path);
      return [status, body.message, body.data?.trouble];
    };
    // Saves the key as a setting of the company. From then on it is used instead of the one in the
    // environment, which stays empty in this test.
    const saveKey = (setting_value: string) =>
      shop.owner.post('/api/settings', {
        company_id: shop.company_id,
        setting_key: 'open_ai_api_key',
        setting_value,
      });

    // The steps build on each other within one shop: no key, a refused key, a malformed one, a
    // valid one without credit, and a valid one with a useless answer. Failures must not be
    // cached, or a later step would get the result of an earlier one.
    vi.stubEnv('OPENAI_API_KEY', '');
    expect(await ask()).toEqual([...withoutKey, 'keyMissing']);
    await saveKey('sk-refused');
    // The error repeats the key, as do the next two answers of the model. If the server copied
    // such a text into its log, the last check would find it.
    model.answers = response =>
      response.writeHead(401).end('{"error":"Incorrect API key provided: sk-refused"}');
    expect(await ask()).toEqual([...withRefusedKey, 'keyRefused']);
    // A line break is not allowed in an HTTP header. The key counts as refused without a request
    // reaching the model, so it is missing from the list of keys below.
    await saveKey('sk-broken\nsk-in-two');
    expect(await ask()).toEqual([...withRefusedKey, 'keyRefused']);
    await saveKey('sk-valid');
    // The message is the same as for a refused key, and only the field trouble tells the two
    // apart.
    model.answers = response => response.writeHead(429).end('sk-valid has no credit');
    expect(await ask()).toEqual([...withRefusedKey, 'unreachable']);
    model.answers = undefined;
    // A text instead of an object, so the request itself succeeds but its content cannot be
    // parsed.
    model.says = 'I think that sk-valid';
    expect(await ask()).toEqual([...withNonsense, 'unreadable']);
    expect(model.asked.map(({ key }) => key)).toEqual(['sk-refused', 'sk-valid', 'sk-valid']);
    expect(JSON.stringify(printed.mock.calls)).not.toContain('sk-');
  },
);

test.each(CASES)(
  '$path gives up when the model does not end its answer',
  async ({ path, withRefusedKey }) => {
    const shop = await aBusyShop();
    // Keeps the real function before it is replaced. Calling AbortSignal.timeout inside the mock
    // would call the mock again without end. It is bound because it is a static method that is
    // called without its class here.
    const timeout = AbortSignal.timeout.bind(AbortSignal);
    // Shortens the wait by a factor of 200, so that a limit of 60,000 ms ends after 300 ms. The
    // mock still records the limit that was asked for, which is checked below.
    const limit = vi.spyOn(AbortSignal, 'timeout').mockImplementation(patience => timeout(patience / 200));
    // Writes the start of a JSON text and never ends the response. The headers have arrived by
    // then, so the limit must also cover the reading of the body.
    model.answers = response => response.write('{"choices": [');
    const { status, body } = await shop.owner.get(path);
    expect([status, body.message]).toEqual(withRefusedKey);
    expect(limit.mock.calls[0]?.[0]).toBeGreaterThan(50_000);
    expect(limit.mock.calls[0]?.[0]).toBeLessThanOrEqual(60_000);
  },
);

// Without products, four analyses fail for lack of data, while the two that look for problems
// succeed, as an empty list is a valid result for them.
test.each([
  [
    '/api/forecast',
    400,
    'Error generating demand forecast: Insufficient historical data for demand forecasting',
  ],
  ['/api/price-optimization', 400, 'Insufficient historical data for price optimization'],
  ['/api/cross-sell', 400, 'Insufficient co-purchase data for cross-sell analysis'],
  [
    '/api/product-performance',
    400,
    'Error generating performance analysis: Insufficient performance data for analysis',
  ],
  ['/api/slow-moving', 200, 'Slow-moving alerts generated successfully'],
  ['/api/stockout-impact', 200, 'Stockout impact analysis generated successfully'],
])('%s does not call the model for a shop without products', async (path, status, message) => {
  const { owner } = await aShop({ products: [] });
  expect(await owner.get(path)).toMatchObject({ status, body: { message } });
  expect(model.asked).toEqual([]);
  // The cashier is refused with 403 even where the owner gets 400, so the permission is checked
  // before the data.
  const cashier = await aColleague(owner, 'cashier');
  expect((await cashier.get(path)).status).toBe(403);
});

/** Returns the data about the only product in the prompt to the model. */
async function promptDataOf(shop: Shop, path: string) {
  // Empty lists under the names that several analyses read. What the analysis returns does not
  // matter here, only the question it sent.
  model.says = { forecasts: [], performance: [], impacts: [], summary: {} };
  await shop.owner.get(path);
  // Takes the latest question. If the reply came from the cache, this would be the question of an
  // earlier call, so a test should use each path only once per state of the data.
  const { question = '' } = model.asked.at(-1) ?? {};
  // Cuts from the first opening to the first closing bracket. This works as long as no product
  // contains an array and no bracket comes before the list. If the model was not asked, the text
  // is empty and JSON.parse throws.
  return JSON.parse(question.slice(question.indexOf('['), question.indexOf(']') + 1))[0];
}

test('the analyses count a package as the pieces in it, for stock and for unit prices', async () => {
  const shop = await aShop({ products: [{ stock: 100, price: 1000, cost: 600 }] });
  const [product_id = 0] = shop.products;
  const { company_id } = shop;
  const { presentation_id } = await ProductPresentation.create({
    company_id,
    product_id,
    name: 'Caja',
    equivalence_units: 12,
    sale_price: 9603,
  });
  // Two boxes of 12 are 24 pieces, which leaves 76 of 100. The price of 9603 is lower than 12 *
  // 1000, so the averages show whether the box or the piece was counted.
  const saleItems = [{ product_id, presentation_id, quantity: 2, unit_price: 9603 }];
  await createSale(shop, { saleItems, payments: [{ payment_method_id: shop.cash, amount: 19_206 }] });
  expect(await promptDataOf(shop, '/api/forecast')).toMatchObject({ total: 24, inv: 76 });
  // 19,206 / 24 = 800.25 for a piece. Dividing by the two boxes would give 9603.
  expect(await promptDataOf(shop, '/api/price-optimization')).toMatchObject({
    avg_price: 800.25,
    recent_qty_mo: 24,
  });
  // The profit is 19,206 - 24 * 600 = 4806, so the cost is also multiplied by the pieces.
  expect(await promptDataOf(shop, '/api/product-performance')).toMatchObject({ quantity: 24, profit: 4806 });
  // A period of 24 days makes the velocity 24 / 24 = 1, and 76 pieces last 76 days. The threshold
  // of 70 is just below that, so the product is part of the prompt.
  const slow = await promptDataOf(shop, '/api/slow-moving?analysis_days=24&threshold_days_of_inventory=70');
  expect(slow).toMatchObject({ daily_velocity: 1, days_of_inventory: 76 });
  // Empties the stock directly, so that the product counts as sold out. The lost revenue is 24
  // pieces at the present price of 1000, not the 19,206 that the boxes brought in.
  await db.run('UPDATE inventory SET quantity = 0 WHERE product_id = ?', [product_id]);
  expect(await promptDataOf(shop, '/api/stockout-impact')).toMatchObject({ lost_rev: 24_000, impact: 'LOW' });
});

test('the performance of a product counts what its sales earned, not what it would earn at the present price', async () => {
  const shop = await aShop({ products: [{ stock: 100, price: 5000, cost: 6000 }] });
  const [product_id = 0] = shop.products;
  const sell = (quantity: number, more: object, amount: number) =>
    createSale(shop, {
      saleItems: [{ product_id, quantity, unit_price: 5000, ...more }],
      payments: [{ payment_method_id: shop.cash, amount }],
    });
  await sell(30, {}, 150_000);
  // 10 * 5000 - 2000 = 48,000 before tax, and with 9120 of tax the client pays 57,120.
  await sell(10, { discount: 2000, tax: 9120 }, 57_120);
  // Raises the price after both sales. If the analysis used the present price, the loss would turn
  // into a profit, as 12,000 is above the cost of 6000.
  await Product.update({ selling_price: 12_000 }, { product_id });
  // Revenue includes tax: 150,000 + 57,120 = 207,120. Profit does not: 198,000 - 40 * 6000 =
  // -42,000. The margin relates to the amount without tax, -42,000 / 198,000 = -21.21 %.
  expect(await promptDataOf(shop, '/api/product-performance')).toMatchObject({
    revenue: 207_120,
    profit: -42_000,
    margin: -21.21,
  });
});

test('a service has a demand forecast, but no stock warnings', async () => {
  const shop = await aShop();
  const { product_id } = await Product.create({
    company_id: shop.company_id,
    name: 'Corte de pelo',
    item_type: 'service',
  });
  const saleItems = [{ product_id, quantity: 30, unit_price: 20_000 }];
  await createSale(shop, { saleItems, payments: [{ payment_method_id: shop.cash, amount: 600_000 }] });
  // The model warns of a stockout, which makes no sense for a service. The warning must be
  // dropped, while the forecast of 40 stays.
  model.says = { forecasts: [{ product_id, forecast_30: 40, risk: 'STOCKOUT' }], summary: {} };
  const { forecasts } = (await shop.owner.get('/api/forecast')).body.data;
  expect(forecasts).toMatchObject([
    {
      forecast_30_days: { predicted_quantity: 40 },
      risk_indicators: [],
      recommended_reorder_quantity: null,
      days_of_inventory: null,
    },
  ]);
});

test('the sales trend of a product compares months in the time zone of the shop', async () => {
  const lastYear = await aShop({ products: [{ stock: 500 }] });
  freezeClock();
  // In the shop this is 21:00 on 10 March, five hours behind UTC, so the day differs between the
  // two zones.
  vi.setSystemTime('2031-03-11T02:00:00Z');
  // Signs in again, as a token lasts only a day and the one from before the jump of the clock has
  // expired.
  const shop = { ...lastYear, owner: await signIn(lastYear.owner.email, lastYear.owner.password) };
  const sell = async (quantity: number, sale_date: string) => {
    const saleItems = [{ product_id: shop.products[0], quantity, unit_price: 1000 }];
    const payments = [{ payment_method_id: shop.cash, amount: quantity * 1000 }];
    const { sale_id } = await createSale(shop, { saleItems, payments });
    // A sale gets the present time when it is created, so its date is moved afterwards. The dates
    // are in the local time of the shop.
    await db.run('UPDATE pos_sales SET sale_date = ? WHERE sale_id = ?', [sale_date, sale_id]);
  };
  // One second before the period of 365 days begins, while the next sale is exactly at its start.
  // With the sale one second after its end, 180 pieces must not be counted.
  await sell(90, '2030-03-10 20:59:59');
  await sell(40, '2030-03-10 21:00:00');
  await sell(10, '2030-11-30 23:30:00');
  await sell(10, '2031-01-15 12:00:00');
  await sell(10, '2031-03-10 21:00:00');
  await sell(90, '2031-03-10 21:00:01');
  // Counted are 40 + 10 + 10 + 10 = 70 pieces in four different months, so 17.5 a month. Months
  // without sales do not lower this average. The recent months reach only 10, hence the trend
  // DOWN.
  expect(await promptDataOf(shop, '/api/forecast')).toMatchObject({
    months: 4,
    total: 70,
    avg_monthly: 17.5,
    recent_avg: 10,
    trend: 'DOWN',
  });
});

test('requests with different limits have separate cache entries', async () => {
  const shop = await aBusyShop();
  const { owner, rice, candles } = shop;
  const slowOnes = async (query: string) => {
    // The model always names all three products, so the differences between the results come from
    // the limits in the query alone. Coffee is never returned.
    model.says = { alerts: [rice, shop.coffee, candles].map(product_id => ({ product_id })) };
    const { body } = await owner.get(`/api/slow-moving?${query}`);
    return body.data.alerts.map((alert: { product_id: number }) => alert.product_id);
  };
  // With limits of 9000 only the candles remain, as unsold goods count as 9999 days of inventory.
  expect(await slowOnes('')).toEqual([rice, candles]);
  expect(await slowOnes('threshold_days_of_inventory=9000&threshold_days_since_sale=9000')).toEqual([
    candles,
  ]);
  // A limit of 0 is a value of its own and not the same as none: it needs a separate call to the
  // model, although the result equals the first one.
  expect(await slowOnes('threshold_days_of_inventory=0')).toEqual([rice, candles]);
  expect(await slowOnes('threshold_days_of_inventory=9000&threshold_days_since_sale=9000')).toEqual([
    candles,
  ]);
  // Four requests but three questions, as the last one repeats the second and is answered from the
  // cache.
  expect(model.asked).toHaveLength(3);
});

test('an analysis that cannot be cached is still returned, and an expired one is computed again', async () => {
  const { owner, rice } = await aBusyShop();
  const ask = async (path: string) => (await owner.get(path)).status;
  model.says = { forecasts: [{ product_id: rice }], summary: {} };
  for (const cache of [PriceOptimizationCache, CrossSellCache]) {
    // Lets the writing of these two caches fail. The requests must still succeed, as the result
    // exists by then.
    vi.spyOn(cache, 'upsert').mockRejectedValue(new Error('The disk is full'));
  }
  expect(await ask('/api/price-optimization')).toBe(200);
  expect(await ask('/api/cross-sell')).toBe(200);
  // A period of 2000 days is computed both times, while the default period is computed once and
  // then cached. With the two requests above, that makes 2 + 2 + 1 = 5 questions.
  for (const _ of [1, 2]) expect(await ask('/api/forecast?historical_days=2000')).toBe(200);
  for (const _ of [1, 2]) expect(await ask('/api/forecast')).toBe(200);
  expect(model.asked).toHaveLength(5);
  // Moves the expiry into the past instead of waiting for it. The expired entry and the disabled
  // cache each cost one more question, hence 7.
  await db.run("UPDATE forecast_cache SET expires_at = '2020-01-01 00:00:00'");
  expect(await ask('/api/forecast')).toBe(200);
  vi.stubEnv('FORECAST_CACHE_ENABLED', 'false');
  expect(await ask('/api/forecast')).toBe(200);
  expect(model.asked).toHaveLength(7);
});

test('expired results are deleted when the server starts', async () => {
  const result = { company_id: 1, forecast_data: {} };
  await ForecastCache.createMany([
    { ...result, cache_key: 'old', expires_at: '2020-01-01 00:00:00' },
    { ...result, cache_key: 'new', expires_at: '2999-01-01 00:00:00' },
  ]);
  // Runs the preparation of the database as at a start of the server. Only the entry that is still
  // valid may survive.
  await bootstrapDatabase();
  const kept = await ForecastCache.findAll({ where: { cache_key: ['old', 'new'] } });
  expect(kept.map(({ cache_key }) => cache_key)).toEqual(['new']);
});

test('one product can be looked at alone', async () => {
  const { owner, rice, coffee, candles } = await aBusyShop();
  // One answer serves all three analyses, as each reads only the lists that it knows.
  model.says = {
    forecasts: [{ product_id: rice, forecast_30: 10 }],
    summary: {},
    recommendations: [{ product_id: rice, recommended_price: 900 }],
    suggestions: [{ product_a: rice, product_b: coffee }],
  };
  const look = async (path: string) => (await owner.get(path)).body;
  // 10 * 1.2 = 12, the same surcharge as in the forecast for all products.
  expect((await look(`/api/forecast/product/${rice}`)).data.forecast.reorder_point).toBe(12);
  const { recommendation } = (await look(`/api/price-optimization/product/${rice}`)).data;
  expect(recommendation.recommended_price).toBe(900);
  // Coffee is the second product of the pair, so both sides are searched.
  expect((await look(`/api/cross-sell/product/${coffee}`)).data.suggestions).toHaveLength(1);
  // Coffee has sales, but the model gave no forecast for it. That is reported as a lack of data,
  // not as an empty forecast.
  expect(await look(`/api/forecast/product/${coffee}`)).toMatchObject({
    message: 'Insufficient data to generate forecast for this product',
  });
  expect((await owner.get(`/api/forecast/product/${candles}`)).status).toBe(400);
  expect((await owner.get('/api/cross-sell/product/rice')).status).toBe(400);
});

test("requests with the server's model key are limited per company: at once, in the queue and in total", async () => {
  await aShop();
  const { company_id } = await aShop();
  const waiting: (() => void)[] = [];
  // Holds the answers back, so that requests stay open until the test releases them.
  model.answers = response => waiting.push(() => response.writeHead(500).end());
  const question = { system: '', question: '', temperature: 0 };
  const ask = () => runAsCaller(company_id, () => chatCompletion(company_id, question, 60_000));
  // 13 requests fill the limits exactly: 3 run and 10 wait in the queue. allSettled is used
  // because all of them fail in the end.
  const replies = Promise.allSettled(Array.from({ length: 13 }, ask));
  // Waits until three requests have arrived at the model. Only then is the queue full, and the
  // 14th request is refused at once.
  await expect.poll(() => waiting).toHaveLength(3);
  await expect(ask()).rejects.toThrow(BusyError);
  // Must be set before the held answers are released. Otherwise the requests that move up from the
  // queue would be held too, and nothing would release them.
  model.answers = response => response.writeHead(500).end();
  for (const answer of waiting) answer();
  await replies;
  // Of these ten, only 7 reach the model, as 13 + 7 = 20 is the limit in total. Failed answers
  // count too. The catch covers both these failures and the refusals.
  for (let time = 0; time < 10; time += 1) await ask().catch(() => {});
  expect(model.asked).toHaveLength(20);
});
