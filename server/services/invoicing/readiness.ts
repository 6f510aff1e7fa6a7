import { IntegrationError } from '../../lib/errors.ts';
import { below } from '../../lib/model/conditions.ts';
import { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import type { CompanyRecord } from './remoteCompany.ts';

/** Data that a company needs for invoicing: name in messages, and column. */
const REQUIRED_COLUMNS = {
  'empresa DIAN': 'dian_company_id',
  'credencial DIAN': 'dian_api_key',
  NIT: 'identification_number',
  software_id: 'software_id',
  software_pin: 'software_pin',
  'certificado P12': 'dian_certificate_uploaded',
  prefijo: 'numbering_prefix',
  resolucion: 'resolution_number',
} as const;

/** Checks whether the company can invoice, and lists what is missing. */
export function readinessOf(company: Partial<CompanyRecord>) {
  const missing = Object.entries(REQUIRED_COLUMNS).flatMap(([item, column]) =>
    company[column] ? [] : [item],
  );
  return { ready: missing.length === 0, environment: company.dian_environment, missing };
}

/** True if the company's certificate has expired: every document would be refused. Unknown dates do not count. */
export const hasExpiredCertificate = async (company_id: number) =>
  (await DianSettings.count({ company_id, certificate_expires_at: below(formatBusinessDateTime()) })) > 0;

/** True if the billing service can sign with the company's certificate. */
export const hasValidCertificate = async ({ company_id, dian_certificate_uploaded }: CompanyRecord) =>
  dian_certificate_uploaded && !(await hasExpiredCertificate(company_id));

export async function storeReadiness(company: CompanyRecord) {
  const dian_certificate_uploaded = await hasValidCertificate(company);
  const readiness = readinessOf({ ...company, dian_certificate_uploaded });
  const { ready, missing } = readiness;
  await company.save({
    dian_ready: ready,
    dian_last_validation_at: formatBusinessDateTime(),
    dian_last_error: ready ? null : `Faltan: ${missing.join(', ')}`,
  });
  return readiness;
}

export function requireReady(readiness: ReturnType<typeof readinessOf>) {
  if (readiness.ready) return;
  const message = `No puedes facturar aun. Faltan: ${readiness.missing.join(', ')}`;
  throw new IntegrationError(400, message, readiness);
}
