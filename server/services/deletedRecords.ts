import type { AnyModel } from '../lib/model/model.ts';
import { CatalogChange } from '../model/catalog/catalogChange.ts';
import * as modelRegistry from '../model/index.ts';
import { formatBusinessDateTime } from '../utils/businessTime.ts';

const ALL = Object.values<AnyModel>(modelRegistry);

/** The condition that leaves out what was deleted, and stays for the records that name it. */
export const notDeleted = ({ definition }: AnyModel) =>
  definition.columns.deleted_at ? { deleted_at: null } : {};

/** Deletes a record. One that others name stays for them, and gives up what a new one may need. */
export async function deleteUnlessNamed(model: AnyModel, key: number, freed: object = {}): Promise<void> {
  const own = { [model.key]: key };
  if (await isNamed(model, key)) await model.update({ ...freed, deleted_at: formatBusinessDateTime() }, own);
  else await model.destroy(own);
}

/** Deletes all that a company has stored, first what belongs to it through other rows alone. */
export async function deleteRowsOf(company_id: number): Promise<void> {
  const hasCompany = ({ definition }: AnyModel) => Object.hasOwn(definition.columns, 'company_id');
  for (const model of ALL.filter(model => !hasCompany(model))) {
    const owner = Object.keys(model.relations).find(alias => {
      const { relation, target } = model.relation(alias);
      return relation.kind === 'belongsTo' && hasCompany(target);
    });
    if (owner) await model.destroy({ [`${owner}.company_id`]: company_id });
  }
  // The products that go leave notes for tills.
  for (const model of [...ALL.filter(hasCompany), CatalogChange]) await model.destroy({ company_id });
}

async function isNamed({ name }: AnyModel, key: number): Promise<boolean> {
  for (const model of ALL) {
    for (const [column, { details }] of Object.entries(model.definition.columns)) {
      const { reference } = details;
      if (reference?.model !== name || reference.rule !== 'keep') continue;
      if (await model.findOne({ where: { [column]: key }, columns: [model.key] })) return true;
    }
  }
  return false;
}
