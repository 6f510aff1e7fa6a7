import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import { Company } from '../../model/access/company.ts';
import { WeightDeviceConnection } from '../../model/catalog/weightDeviceConnection.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { readKey } from '../../utils/input.ts';
import { requireFound } from '../companyRecords.ts';
import { requireOwnerCompany } from '../ownershipService.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { getUnit } from './measurementUnitService.ts';
import { type ConnectionForm, readForm } from './weightDeviceForm.ts';
import { type DeviceConfig, readDevice } from './weightDevices.ts';
import { extractNumber, NoWeightError, readDecimalComma } from './weightParser.ts';

/** The scales of a company, the default one first. */
export async function listConnections(companyId: number, includeInactive: boolean) {
  const connections = await WeightDeviceConnection.findAll({
    where: { company_id: companyId, is_active: includeInactive ? undefined : true },
    include: { unit: true },
    order: { is_default: 'desc', name: 'asc' },
  });
  return connections.map(serialize);
}

export function createConnection(companyId: number, form: ConnectionForm) {
  return saveConnection(companyId, async () => {
    const columns = readForm(form);
    await requireUnit(companyId, form);
    return WeightDeviceConnection.create({ ...columns, company_id: companyId });
  });
}

/** Changes the fields in the form. `config` replaces the whole stored configuration. */
export function updateConnection(companyId: number, id: unknown, form: ConnectionForm) {
  return saveConnection(companyId, async () => {
    const connection = await requireConnection(companyId, id);
    const stored = serialize(connection);
    const columns = readForm({ ...stored, ...form, config: form.config ?? stored.config });
    await requireUnit(companyId, form);
    await connection.save(columns);
    return connection;
  });
}

export async function removeConnection(companyId: number, id: unknown): Promise<void> {
  const connection = await requireConnection(companyId, id);
  await connection.destroy();
}

/** Reads the weight from a scale and stores it as the last reading. */
export async function readConnection(companyId: number, id: unknown) {
  const connection = await requireConnection(companyId, id);
  if (!connection.is_active) throw new HttpError(409, 'Weight connector is inactive');
  // The configured address could be any that the server can reach, such as internal services, so only the company that
  // runs the server may read from it.
  if (connection.device_type !== 'mock') {
    await requireOwnerCompany(companyId, 'Only the company that runs this server can read its scales');
  }
  const raw = await readDevice(connection.device_type, parseConfig(connection.config_json));
  const value = await extractNumber(raw, connection);
  const now = new Date();
  const last_read_at = formatBusinessDateTime(now);
  await connection
    .save({ last_value: value, last_raw: raw.slice(0, 2000), last_read_at })
    .catch(rethrowAsHttpError);
  return {
    connection: serialize(connection),
    reading: { value, raw, unit: connection.unit, read_at: now.toISOString() },
  };
}

/** Like `readConnection`, for setting up a scale: an error includes the raw response of the scale. */
export async function testConnection(companyId: number, id: unknown) {
  try {
    const read = await readConnection(companyId, id);
    return { ok: true, message: 'Lectura recibida correctamente', ...read };
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    const { status, message } = error;
    const raw = error instanceof NoWeightError ? error.raw : undefined;
    throw new HttpError(status, message, { ok: false, message, statusCode: status, raw });
  }
}

async function requireConnection(companyId: number, id: unknown) {
  const where = { company_id: companyId, connection_id: readKey(id) ?? 0 };
  const connection = await WeightDeviceConnection.findOne({ where, include: { unit: true } });
  return requireFound(connection, 'Weight connector not found');
}

async function requireUnit(companyId: number, { unit_id }: ConnectionForm) {
  const unitId = readDecimalComma(unit_id);
  if (unitId !== undefined) await getUnit(companyId, unitId);
}

type Changed = Pick<Awaited<ReturnType<typeof requireConnection>>, 'connection_id' | 'is_default'>;

/** Saves a connection. If it is the default one, others lose this status. */
async function saveConnection(companyId: number, save: () => Promise<Changed>) {
  // The lock serializes changes, so that two connections cannot both become the default.
  await Company.findByKey(companyId, { columns: ['company_id'], lock: true });
  const { connection_id, is_default } = await save().catch(rethrowAsHttpError);
  const others = { company_id: companyId, is_default: true, connection_id: not(connection_id) };
  if (is_default) await WeightDeviceConnection.update({ is_default: false }, others);
  return serialize(await requireConnection(companyId, connection_id));
}

/** A connection in responses, with its configuration as an object. */
function serialize<Stored extends { config_json: string }>({ config_json, ...connection }: Stored) {
  return { ...connection, config: parseConfig(config_json) };
}

function parseConfig(json: string): DeviceConfig {
  try {
    return JSON.parse(json) ?? {};
  } catch {
    return {};
  }
}
