import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';

// biome-ignore lint/suspicious/noExplicitAny: a test knows what the model is asked
type Json = any;

/** Mock server of the language model: records requests in `asked`. Tests set the responses. */
export async function aLanguageModel() {
  const model = {
    asked: [] as { key: string | undefined; body: Json; question: string }[],
    /** Content of the next responses: an object is sent as JSON, a text as it is. */
    says: {} as object | string,
    /** Delays all responses until this promise resolves. */
    thinks: Promise.resolve(),
    /** Replaces the whole HTTP response, for example by an error or by none. */
    answers: undefined as ((response: ServerResponse) => unknown) | undefined,
  };
  const server = createServer(async (request, response) => {
    const body: Json = await json(request);
    const key = request.headers.authorization?.replace('Bearer ', '');
    model.asked.push({ key, body, question: body.messages.at(-1).content });
    await model.thinks;
    if (model.answers) return model.answers(response);
    const content = typeof model.says === 'string' ? model.says : JSON.stringify(model.says);
    response.end(JSON.stringify({ choices: [{ message: { content } }] }));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`;
  const close = () => {
    server.closeAllConnections();
    server.close();
  };
  return Object.assign(model, { url, close });
}

/** A response with sample results for all analyses, about products that sell, are sold out and never sell. */
export const sampleAnalyses = ({ rice, coffee, candles }: Record<'rice' | 'coffee' | 'candles', number>) => ({
  forecasts: [
    { product_id: rice, forecast_30: 1200, forecast_60: 2400, risk: 'STOCKOUT', confidence: 'MEDIUM' },
    { product_id: coffee, forecast_30: 9, risk: 'OK' },
  ],
  impacts: [{ product_id: coffee, lost_revenue: 5000, customer_impact_score: 'LOW' }],
  recommendations: [{ product_id: rice, recommended_price: 1100, expected_revenue_change_pct: 0.12 }],
  performance: [{ product_id: rice, star_rating: 'STAR', recommendation: 'Ponlo a la vista' }],
  alerts: [{ product_id: candles }],
  suggestions: [
    { product_a: rice, product_b: coffee, suggestion: `Ofrece producto ${coffee} con Product ${rice}` },
  ],
  bundles: [{ products: [rice, coffee], label: 'Desayuno' }],
  summary: { stockout_count: 1 },
});
