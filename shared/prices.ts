interface Presentation {
  equivalence_units: number;
  sale_price: number;
}

/** What is one unit of a product, at the price of the product, goes along with that price. All others keep theirs. */
export const followsPrice = (
  { equivalence_units, sale_price }: Presentation,
  { selling_price }: { selling_price: number | null },
) => equivalence_units === 1 && sale_price === (selling_price ?? 0);
