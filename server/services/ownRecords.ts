import { HttpError } from '../lib/errors.ts';
import type { AnyModel } from '../lib/model/model.ts';
import type { AnyQuery, RecordOf } from '../lib/model/types.ts';
import { Client } from '../model/catalog/client.ts';
import { readKey } from '../utils/input.ts';
import { notDeleted } from './deletedRecords.ts';

/**
 * The record with the key, if it is the company's: a stranger's record is missing like one that was deleted.
 * Terminals and stock belong to the company of their location. Inside a transaction nobody deletes it before that ends,
 * so a key that was found can be stored.
 */
export async function findOwn<M extends AnyModel>(
  model: M,
  key: unknown,
  companyId: number,
  { lock = 'shared', include }: Pick<AnyQuery, 'include' | 'lock'> = {},
): Promise<RecordOf<M> | undefined> {
  const owner = model.definition.columns.company_id ? 'company_id' : 'location.company_id';
  const where = { [model.key]: readKey(key) ?? 0, [owner]: companyId, ...notDeleted(model) };
  return model.findOne({ where, include, lock });
}

/** The record that somebody asked for, unless there is none. */
export function requireFound<Found>(record: Found | undefined, refusal: string): Found {
  if (!record) throw new HttpError(404, refusal);
  return record;
}

/** The same for what a request names: there, one that is missing is bad input. */
export async function requireOwn<M extends AnyModel>(
  model: M,
  key: unknown,
  companyId: number,
  refusal: string,
): Promise<RecordOf<M>> {
  const record = await findOwn(model, key, companyId);
  if (!record) throw new HttpError(400, refusal);
  return record;
}

/** The same for a client, who is named when she was deleted: whoever lends or offers knows her by that. */
export async function requireClient(key: unknown, company_id: number): Promise<void> {
  if (await findOwn(Client, key, company_id)) return;
  const where = { client_id: readKey(key) ?? 0, company_id };
  const gone = await Client.findOne({ where, columns: ['name'] });
  throw new HttpError(400, gone ? `Client not found: ${gone.name}` : 'Client not found');
}
