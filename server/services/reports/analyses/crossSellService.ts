/*
 * Asks the language model for offers and bundles based on products that occur in the same paid
 * sales. `findPairs` counts the pairs in SQL, loads their products with a second query, then
 * scores and sorts the pairs in memory. The pairs serve twice: as data for the prompt, and
 * afterwards in `result`, where their names decide which product keys of the answer are accepted.
 * If no pair remains, the analysis is refused before the language model is called.
 */
import { roundTo } from '../../../../shared/amounts.ts';
import { db } from '../../../lib/database.ts';
import { CrossSellCache } from '../../../model/analysisCaches.ts';
import { readKey } from '../../../utils/input.ts';
import { soldBetweenSql } from '../reportSql.ts';
import type { Analysis } from './analysisService.ts';
import {
  type AnalysisScope,
  analysisParameters,
  type NamedProduct,
  paidLinesSql,
  paidSalesSql,
  productDetailsSql,
} from './analysisSql.ts';
import { answersIn, numberIn, textIn } from './modelAnswer.ts';

/** Suggests offers and bundles from products that were bought together. */
export const crossSell = {
  name: 'crosssell',
  days: { usual: 365, name: 'historical_days' },
  cache: { model: CrossSellCache, column: 'cross_sell_data' },
  find: findPairs,
  nothing: 'Insufficient co-purchase data for cross-sell analysis',
  // Leaves out the names, so the model knows the products only by key. `result` takes the names
  // from the same pairs.
  question: pairs => `Suggest the top cross-sell offers and product bundles.
Pairs (compact): ${JSON.stringify(pairs.map(({ names, ...signal }) => signal))}
Return JSON only:
${ANSWER_FORMAT}`,
  result(answer, pairs) {
    const names: Record<number, string> = Object.assign({}, ...pairs.map(pair => pair.names));
    const nameOf = (key: number) => names[key] ?? '';
    // Requires at least two different keys, each with a name from the pairs. An unknown key yields
    // an empty name, which counts as false: [5, 5] fails, and so does [5, 999] if no pair contains
    // 999.
    const areKnown = (keys: readonly number[]) => new Set(keys).size > 1 && keys.every(nameOf);
    return {
      suggestions: answersIn(answer.suggestions).flatMap(offer => {
        const [product_a = 0, product_b = 0] = [readKey(offer.product_a), readKey(offer.product_b)];
        if (!areKnown([product_a, product_b])) return [];
        return {
          product_a,
          product_b,
          product_a_name: nameOf(product_a),
          product_b_name: nameOf(product_b),
          affinity: numberIn(offer, 'affinity'),
          suggestion: textIn(offer, 'suggestion'),
          expected_aov_lift_pct: numberIn(offer, 'expected_aov_lift_pct'),
        };
      }),
      bundles: answersIn(answer.bundles).flatMap(bundle => {
        // One unknown or unreadable key drops the whole bundle instead of shortening it.
        const products = Array.isArray(bundle.products) ? bundle.products.map(key => readKey(key) ?? 0) : [];
        if (!areKnown(products)) return [];
        return {
          products,
          product_names: products.map(nameOf),
          label: textIn(bundle, 'label'),
          expected_aov_lift_pct: numberIn(bundle, 'expected_aov_lift_pct'),
        };
      }),
    };
  },
} satisfies Analysis<Pair, unknown>;

const ANSWER_FORMAT = `{
  "suggestions": [{"product_a": number, "product_b": number, "affinity": number, "suggestion": "string", "expected_aov_lift_pct": number}],
  "bundles": [{"products": [number, number], "label": "string", "expected_aov_lift_pct": number}]
}`;

/** Two products that were sold together, with the strength of their association. */
type Pair = ReturnType<typeof score>;

interface CountedPair {
  /**
   * Always the smaller key of the two, because the query joins only lines with a greater key as
   * the other side. So a pair has one row and does not return in reverse.
   */
  a: number;
  b: number;
  /** Number of sales that contain both. */
  support: number;
}

/**
 * Cuts off by frequency in SQL, before deleted products are dropped and before `lift` is known.
 * The pairs sent are therefore the strongest of these 500, not of all pairs.
 */
const MAX_COUNTED_PAIRS = 500;
const MAX_SENT_PAIRS = 100;

async function findPairs(scope: AnalysisScope): Promise<Pair[]> {
  const counted = await db.select<CountedPair>(pairsSql(scope), analysisParameters(scope));
  if (counted.length === 0) return [];
  const keys = [...new Set(counted.flatMap(({ a, b }) => [a, b]))];
  const products = await findProducts(scope, keys);
  return counted
    .flatMap(pair => {
      const [a, b] = [products.get(pair.a), products.get(pair.b)];
      // Drops the pair if either product is absent from the map, for example because it was
      // deleted.
      return a && b ? score(pair, a, b) : [];
    })
    .toSorted((one, other) => other.lift - one.lift || other.support - one.support)
    .slice(0, MAX_SENT_PAIRS);
}

/**
 * With 10 common sales, 20 sales of a and 50 of b, `conf_ab` is 10 / 20 = 0.5, `conf_ba` is 10 /
 * 50 = 0.2 and `lift` is 10 / √1000 = 0.3162. So `lift` is the geometric mean of the two shares,
 * not a ratio to the frequency expected by chance.
 */
const score = (pair: CountedPair, a: SoldProduct, b: SoldProduct) => ({
  ...pair,
  conf_ab: roundTo(pair.support / a.sales, 4),
  conf_ba: roundTo(pair.support / b.sales, 4),
  lift: roundTo(pair.support / Math.sqrt(a.sales * b.sales), 4),
  names: { [pair.a]: a.product_name, [pair.b]: b.product_name },
});

/**
 * Counts each pair once per sale, whatever the number of lines. A pair that occurred only once is ignored as
 * coincidence.
 */
const pairsSql = (scope: AnalysisScope) => `
  SELECT one.product_id AS a, other.product_id AS b, COUNT(DISTINCT one.sale_id) AS support
  FROM pos_sales AS sales CROSS JOIN pos_sale_items AS one ON one.sale_id = sales.sale_id
    CROSS JOIN pos_sale_items AS other ON other.sale_id = one.sale_id AND other.product_id > one.product_id
  WHERE ${paidSalesSql(scope)} AND ${soldBetweenSql()}
    ${scope.product_id ? 'AND :product_id IN (one.product_id, other.product_id)' : ''}
    ${scope.category_id ? `AND one.product_id IN (${categoryProductsSql}) AND other.product_id IN (${categoryProductsSql})` : ''}
  GROUP BY one.product_id, other.product_id HAVING support > 1
  ORDER BY support DESC, a, b LIMIT ${MAX_COUNTED_PAIRS}`;

/**
 * Checks neither company nor deletion: the sales condition and `productDetailsSql` do that.
 */
const categoryProductsSql = 'SELECT product_id FROM products WHERE category_id = :category_id';

interface SoldProduct extends NamedProduct {
  /** Number of sales that contain the product, alone or with others. */
  sales: number;
}

/** Products by key, without deleted ones, which can no longer be offered. */
async function findProducts({ product_id, ...scope }: AnalysisScope, keys: number[]) {
  // The scope is used without `product_id` here. With it, a request for one product would find
  // only that product, and every pair would lose its partner.
  const sold = `SELECT items.product_id, COUNT(DISTINCT items.sale_id) AS sales FROM ${paidLinesSql(scope)}
    AND items.product_id IN (:keys) GROUP BY items.product_id`;
  const rows = await db.select<SoldProduct>(productDetailsSql(sold, scope), {
    ...analysisParameters(scope),
    keys,
  });
  return new Map(rows.map(row => [row.product_id, row]));
}
