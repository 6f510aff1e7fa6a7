import { HttpError } from '../lib/errors.ts';
import type { AnyModel } from '../lib/model/model.ts';
import type { AnyQuery, RecordOf } from '../lib/model/types.ts';
import { Client } from '../model/catalog/client.ts';
import { asJsonRecord, readKey } from '../utils/input.ts';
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

interface ClientOptions {
  /**
   * Name and time of creation of the client whom the user has chosen (`known_client`). After a backup was restored, new
   * clients get the keys of lost ones. Screens of earlier versions send only the key.
   */
  known?: unknown;
  acceptsDeleted?: boolean;
}

/**
 * Like `requireCompanyRecord` for clients. The message contains the name of a deleted or lost client, by which the
 * cashier recognizes the client.
 */
export async function requireClient(
  key: unknown,
  company_id: number,
  { known, acceptsDeleted }: ClientOptions = {},
): Promise<void> {
  const { name, created_at } = asJsonRecord(known);
  const where = { client_id: readKey(key) ?? 0, company_id };
  const columns = ['name', 'created_at', 'deleted_at'] as const;
  const client = await Client.findOne({ where, columns, lock: 'shared' });
  const isSame = client && (created_at === undefined || created_at === client.created_at);
  if (isSame && (acceptsDeleted || client.deleted_at === null)) return;
  const missing = name ?? client?.name;
  const message = missing ? `Client not found: ${missing}` : 'Client not found';
  throw new HttpError(400, message, { field: 'client' });
}
