import type { Results } from './records.ts';

type CrossSell = Results['crossSell'];

/** One thing to offer: a product to whoever takes another, or several in one bundle. */
export interface Offer {
  key: string;
  isBundle: boolean;
  label: string;
  products: string;
  affinity: number | null;
  lift: number | null;
}

/** Everything to offer, the suggestions first. */
export const offersOf = ({ suggestions, bundles }: CrossSell): Offer[] => [
  ...suggestions.map(offerOfSuggestion),
  ...bundles.map(offerOfBundle),
];

function offerOfSuggestion(suggestion: CrossSell['suggestions'][number], position: number): Offer {
  const { product_a, product_b, product_a_name, product_b_name } = suggestion;
  return {
    key: `s:${position}`,
    isBundle: false,
    label: withNames(suggestion.suggestion, [product_a, product_b], [product_a_name, product_b_name]),
    products: `${product_a_name} • ${product_b_name}`,
    affinity: suggestion.affinity,
    lift: suggestion.expected_aov_lift_pct,
  };
}

function offerOfBundle(
  { products, product_names, label, expected_aov_lift_pct }: CrossSell['bundles'][number],
  position: number,
): Offer {
  return {
    key: `b:${position}`,
    isBundle: true,
    label: withNames(label, products, product_names),
    products: product_names.join(', '),
    affinity: null,
    lift: expected_aov_lift_pct,
  };
}

/** The model was shown no names, and writes "product 12" or "producto 12". */
const withNames = (text: string | null, products: readonly number[], names: readonly string[]) =>
  (text ?? '').replace(/\bproducto? (\d+)/gi, (words, key) => names[products.indexOf(Number(key))] || words);
