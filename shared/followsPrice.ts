interface Presentation {
  equivalence_units: number;
  sale_price: number;
}

/** True if a price change of the product also applies to a presentation: a single unit with the same price. */
export const followsPrice = (
  { equivalence_units, sale_price }: Presentation,
  { selling_price }: { selling_price: number | null },
) => equivalence_units === 1 && sale_price === (selling_price ?? 0);
