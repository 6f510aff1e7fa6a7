import type { AnalysisResults } from './results.ts';

type CrossSell = AnalysisResults['crossSell'];

/** Table rows of the cross-selling analysis: suggestions of one product with another, then bundles of products. */
export const crossSellOffersOf = ({ suggestions, bundles }: CrossSell) => [
  ...suggestions.map((each, position) => ({
    key: `s:${position}`,
    isBundle: false,
    label: insertProductNames(
      each.suggestion,
      [each.product_a, each.product_b],
      [each.product_a_name, each.product_b_name],
    ),
    products: `${each.product_a_name} • ${each.product_b_name}`,
    affinity: each.affinity,
    lift: each.expected_aov_lift_pct,
  })),
  ...bundles.map(({ products, product_names, label, expected_aov_lift_pct }, position) => ({
    key: `b:${position}`,
    isBundle: true,
    label: insertProductNames(label, products, product_names),
    products: product_names.join(', '),
    affinity: null,
    lift: expected_aov_lift_pct,
  })),
];

export type CrossSellOffer = ReturnType<typeof crossSellOffersOf>[number];

/** Replaces "product 12" and "producto 12" with names, because the language model receives only ids. */
const insertProductNames = (text: string | null, products: readonly number[], names: readonly string[]) =>
  (text ?? '').replace(/\bproducto? (\d+)/gi, (words, key) => names[products.indexOf(Number(key))] || words);
