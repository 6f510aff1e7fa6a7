import { storedSize } from '../../shared/packages.ts';
import { below } from '../lib/model/conditions.ts';
import { ProductPresentation } from '../model/catalog/productPresentation.ts';
import { Upgrade } from '../model/upgrade.ts';

const name = 'sizes of parts';

/** Completes the sizes that earlier versions stored as typed: 0.1667 of a six-pack, of which the last was refused. Runs once. */
export async function completePartSizes(): Promise<void> {
  if (await Upgrade.findOne({ where: { name } })) return;
  await Upgrade.createMany([{ name, last_open: 0 }], { skipExisting: true });
  const parts = await ProductPresentation.findAll({
    where: { equivalence_units: below(1) },
    include: { product: { include: { inventoryUnit: { columns: ['family'] } } } },
  });
  for (const part of parts) {
    await part.save({ equivalence_units: storedSize(part.equivalence_units, part.product?.inventoryUnit) });
  }
}
