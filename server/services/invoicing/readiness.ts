import { IntegrationError } from '../../lib/errors.ts';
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

export async function storeReadiness(company: CompanyRecord) {
  const readiness = readinessOf(company);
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
