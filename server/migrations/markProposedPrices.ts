import { isProposedPrice } from '../../shared/presentationPrice.ts';
import { db } from '../lib/database.ts';
import { ProductPresentation } from '../model/catalog/productPresentation.ts';

const BATCH_SIZE = 500;

/**
 * Marks the presentations of earlier versions that have the proposed price, so that they go on following that of their
 * product. Those versions compared the two prices at each change instead.
 */
export async function markProposedPrices(added: ReadonlySet<string>): Promise<void> {
  if (!added.has('product_presentations.has_own_price')) return;
  const presentations = await ProductPresentation.findAll({
    columns: ['presentation_id', 'equivalence_units', 'sale_price'],
    include: { product: { columns: ['selling_price'] } },
  });
  const proposed = presentations.filter(each => isProposedPrice(each, each.product?.selling_price ?? null));
  for (let first = 0; first < proposed.length; first += BATCH_SIZE) {
    const batch = proposed.slice(first, first + BATCH_SIZE);
    const keys = batch.map(({ presentation_id }) => presentation_id).join();
    await db.run(`UPDATE product_presentations SET has_own_price = 0 WHERE presentation_id IN (${keys})`);
  }
}
