import type { AnyModel } from '../lib/model/model.ts';
import { formatBusinessDateTime } from '../utils/businessTime.ts';

/** The condition that leaves out what was deleted, and stays for the records that name it. */
export const notDeleted = ({ definition }: AnyModel) =>
  definition.columns.deleted_at ? { deleted_at: null } : {};

/** Deletes a record. One that others name stays for them, and gives up what a new one may need. */
export async function deleteUnlessNamed(
  model: AnyModel,
  key: number,
  { namedBy, freed }: { namedBy: readonly AnyModel[]; freed?: object },
): Promise<void> {
  const own = { [model.key]: key };
  for (const other of namedBy) {
    if (!(await other.findOne({ where: own, columns: [model.key] }))) continue;
    await model.update({ ...freed, deleted_at: formatBusinessDateTime() }, own);
    return;
  }
  await model.destroy(own);
}
