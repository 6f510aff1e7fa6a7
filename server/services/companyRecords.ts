import { HttpError } from '../lib/errors.ts';
import type { AnyModel } from '../lib/model/model.ts';
import type { AnyQuery, RecordOf } from '../lib/model/types.ts';
import { Client } from '../model/catalog/client.ts';
import { readKey } from '../utils/input.ts';
import { notDeleted } from './deletedRecords.ts';

/**
 * Finds a record by key if it belongs to the company and is not deleted. Terminals and stock belong to the company of
 * their location. In a transaction, the lock prevents its deletion, so the key can be stored.
 */
export async function findCompanyRecord<M extends AnyModel>(
  model: M,
  key: unknown,
  companyId: number,
  { lock = 'shared', include }: Pick<AnyQuery, 'include' | 'lock'> = {},
): Promise<RecordOf<M> | undefined> {
  const owner = model.definition.columns.company_id ? 'company_id' : 'location.company_id';
  const where = { [model.key]: readKey(key) ?? 0, [owner]: companyId, ...notDeleted(model) };
  return model.findOne({ where, include, lock });
}

/** Throws 404 if the requested record does not exist. */
export function requireFound<Found>(record: Found | undefined, refusal: string): Found {
  if (!record) throw new HttpError(404, refusal);
  return record;
}

/** Finds a record that a request refers to. Throws 400 if it is missing, because the input is invalid. */
export async function requireCompanyRecord<M extends AnyModel>(
  model: M,
  key: unknown,
  companyId: number,
  refusal: string,
): Promise<RecordOf<M>> {
  const record = await findCompanyRecord(model, key, companyId);
  if (!record) throw new HttpError(400, refusal);
  return record;
}

/**
 * Like `requireCompanyRecord` for clients. The message contains the name of a deleted client, by which the cashier
 * recognizes the client.
 */
export async function requireClient(key: unknown, company_id: number): Promise<void> {
  if (await findCompanyRecord(Client, key, company_id)) return;
  const where = { client_id: readKey(key) ?? 0, company_id };
  const gone = await Client.findOne({ where, columns: ['name'] });
  throw new HttpError(400, gone ? `Client not found: ${gone.name}` : 'Client not found');
}
