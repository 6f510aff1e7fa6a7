import type { RecordOf } from '../../lib/model/types.ts';
import { runExclusive } from '../../lib/runExclusive.ts';
import { Company } from '../../model/access/company.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { asJsonRecord, omitEmpty, pick, readKey } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { callBillingApi, DianBillingError, requireSuccess } from './billingClient.ts';
import { readinessOf } from './readiness.ts';
import { departmentOf, normalizeDate, normalizeEnvironment } from './taxValues.ts';

export type CompanyRecord = RecordOf<typeof Company>;

const SCOPES = [
  'dian:configuration:read',
  'dian:configuration:write',
  'dian:documents:read',
  'dian:documents:write',
];

export const SOFTWARE_FIELDS = ['software_id', 'software_pin', 'technical_key', 'test_set_id'] as const;

/** Columns with data issued by the tax authority: software credentials and number ranges. */
export const TAX_AUTHORITY_FIELDS = [
  ...SOFTWARE_FIELDS,
  'numbering_prefix',
  'numbering_from',
  'numbering_to',
  'resolution_number',
  'resolution_date',
  'resolution_from',
  'resolution_to',
] as const;

/** Columns that have the same name at the billing service. */
export const ISSUER_FIELDS = ['identification_number', 'dv', 'email', 'phone', 'address'] as const;

/** Issuer data in the format of the billing service. */
export const issuerOf = (company: CompanyRecord) => ({
  ...pick(company, ISSUER_FIELDS),
  tax_regime: company.type_regime_id,
  organization_type: company.type_organization_id,
  municipality_code: company.municipality_id || undefined,
  department_code: departmentOf(company.municipality_id || undefined),
  country_code: 'CO',
});

/** Configuration that the billing service needs to invoice for the company. */
export function buildDianConfiguration(company: CompanyRecord) {
  return omitEmpty({
    environment: company.dian_environment || normalizeEnvironment(company.type_environment_id),
    active: true,
    ...pick(company, TAX_AUTHORITY_FIELDS),
    resolution_date: normalizeDate(company.resolution_date),
    resolution_from: normalizeDate(company.resolution_from),
    resolution_to: normalizeDate(company.resolution_to),
    ...issuerOf(company),
  });
}

function mapCompanyToRemote(company: CompanyRecord) {
  return {
    ...pick(company, ['name', 'identification_number', 'email', 'phone', 'address']),
    dian_configuration: {
      environment: normalizeEnvironment(company.type_environment_id ?? company.dian_environment),
      active: true,
      ...issuerOf(company),
      ...omitEmpty(pick(company, TAX_AUTHORITY_FIELDS)),
    },
  };
}

/** Sends a request whose response may contain a key. Throws if the billing service refuses it. */
const callConfidentially = async (path: string, call: Parameters<typeof callBillingApi>[1]) =>
  requireSuccess(await callBillingApi(path, { ...call, isConfidential: true }), true);

/**
 * Creates or updates the company at the billing service. Runs one at a time, because two simultaneous first saves would
 * create two companies.
 */
export function ensureRemoteCompany({ company_id }: CompanyRecord): Promise<CompanyRecord> {
  return runExclusive(`billing company ${company_id}`, async () => {
    const company = await getCompany(company_id);
    const body = mapCompanyToRemote(company);
    if (company.dian_company_id) {
      await callConfidentially(`/api/admin/companies/${company.dian_company_id}`, { method: 'PUT', body });
    } else {
      await company.save({ dian_company_id: await createRemoteCompany(body) });
    }
    if (!company.dian_api_key) await company.save(await requestCredential(company));
    return company;
  });
}

async function createRemoteCompany(body: object): Promise<number> {
  const reply = await callConfidentially('/api/admin/companies', { method: 'POST', body });
  const { data, company } = asJsonRecord(reply);
  const remote = asJsonRecord(asJsonRecord(data).company ?? data ?? company ?? reply);
  const id = readKey(remote.company_id ?? remote.id);
  if (id) return id;
  throw new DianBillingError('La API DIAN no devolvio el id de empresa remota.', 502);
}

async function requestCredential({ name, dian_company_id, dian_environment }: CompanyRecord) {
  const reply = await callConfidentially(`/api/admin/companies/${dian_company_id}/api-credentials`, {
    method: 'POST',
    body: { name: `${name || 'Empresa'} - ${dian_environment || 'HABILITATION'}`, scopes: SCOPES },
  });
  const { api_key, credential } = asJsonRecord(asJsonRecord(reply).data ?? reply);
  if (!api_key) throw new DianBillingError('La API DIAN no devolvio la credencial de empresa.', 502);
  const { key_prefix } = asJsonRecord(credential);
  return { dian_api_key: String(api_key), dian_key_prefix: key_prefix ? String(key_prefix) : null };
}

/** Sends the company and its configuration. Members of `explicit` are sent even if they are empty. */
export async function updateRemoteConfiguration(company: CompanyRecord, explicit: object = {}) {
  const body = { ...buildDianConfiguration(company), ...explicit };
  const linked = await ensureRemoteCompany(company);
  await callConfidentially(`/api/dian/companies/${linked.dian_company_id}/configuration`, {
    method: 'PUT',
    apiKey: linked.dian_api_key,
    body,
  });
  await linked.save({
    dian_told: JSON.stringify(syncedFieldsOf(company)),
    // Ignores the certificate here. It is checked when an invoice is sent.
    dian_ready: readinessOf({ ...linked, dian_certificate_uploaded: true }).ready,
    dian_last_validation_at: formatBusinessDateTime(),
    dian_last_error: null,
  });
  return linked;
}

/** All company data that is sent to the billing service. */
const syncedFieldsOf = (company: CompanyRecord): Record<string, unknown> => ({
  name: company.name,
  ...buildDianConfiguration(company),
});

/** Contact data, which invoices do not depend on. */
const CONTACT_FIELDS = ['email', 'phone'];

/**
 * Sends company data that has changed since the last synchronization. Changed contact data is sent in the background,
 * so that the invoice does not wait for it.
 */
export async function sendCompanyChanges(company: CompanyRecord): Promise<CompanyRecord> {
  const told = JSON.parse(company.dian_told ?? '{}');
  const facts = syncedFieldsOf(company);
  const untold = Object.keys({ ...told, ...facts }).filter(name => told[name] !== facts[name]);
  if (untold.some(name => !CONTACT_FIELDS.includes(name))) return updateRemoteConfiguration(company);
  if (untold.length > 0) {
    trySync(company, () => updateRemoteConfiguration(company)).catch(console.error);
  }
  return company;
}

/**
 * Runs a synchronization with the billing service. Stores an error on the company instead of throwing it, because the
 * data is already saved locally.
 */
export async function trySync(company: CompanyRecord, work: () => Promise<unknown>) {
  try {
    await work();
  } catch (error) {
    if (!(error instanceof DianBillingError)) throw error;
    const failure = { dian_ready: false, dian_last_error: error.message };
    await Company.update(failure, { company_id: company.company_id });
  }
}
