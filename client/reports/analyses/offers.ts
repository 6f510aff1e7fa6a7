import type { Results } from './results.ts';

type CrossSell = Results['crossSell'];

/** Everything to offer, the suggestions first: a product to whoever takes another, or several in one bundle. */
export const offersOf = ({ suggestions, bundles }: CrossSell) => [
  ...suggestions.map((each, position) => ({
    key: `s:${position}`,
    isBundle: false,
    label: withNames(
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
    label: withNames(label, products, product_names),
    products: product_names.join(', '),
    affinity: null,
    lift: expected_aov_lift_pct,
  })),
];

export type Offer = ReturnType<typeof offersOf>[number];

/** The model was shown no names, and writes "product 12" or "producto 12". */
const withNames = (text: string | null, products: readonly number[], names: readonly string[]) =>
  (text ?? '').replace(/\bproducto? (\d+)/gi, (words, key) => names[products.indexOf(Number(key))] || words);
