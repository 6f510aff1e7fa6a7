/*
 * Shapes a stored company record into the objects that clients receive: its software, its
 * numbering resolution, or the whole profile with both nested inside. Everything comes from the
 * record and the server settings, so nothing here calls the billing service, and the readiness
 * shown is the one last stored. The private helpers build the shared members, and the exported
 * functions add to them what a client needs when it gets that object alone.
 */
import { settings } from '../../config/settings.ts';
import { pick } from '../../utils/input.ts';
import { buildDianConfiguration, type CompanyRecord, TAX_AUTHORITY_FIELDS } from './remoteCompany.ts';

/** Columns with the company's own data that the connector's clients can read and write. */
export const PROFILE_FIELDS = [
  'name',
  'identification_number',
  'dv',
  'email',
  'phone',
  'address',
  'merchant_registration',
  'municipality_id',
  'type_environment_id',
  'type_organization_id',
  'type_regime_id',
  'type_liability',
  'industry_classification_code_id',
] as const;

/** Codes of the tax authority that are the same for every shop. */
const SHARED_TAX_CODES = { language_id: '79', tax_id: '1', type_operation_id: '10', type_currency_id: '35' };

/**
 * Missing columns become empty strings. The URL comes from the settings and is therefore the same
 * for every company.
 */
const softwareMembers = (company: CompanyRecord) => ({
  id: company.software_id ?? '',
  identifier: company.software_id ?? '',
  pin: company.software_pin ?? '',
  technical_key: company.technical_key ?? '',
  test_set_id: company.test_set_id ?? '',
  url: settings.dianBilling.url ?? '',
});

/** Result of the last synchronization with the billing service. */
const syncStateOf = ({ dian_ready, dian_last_error }: CompanyRecord) => ({
  ready: dian_ready,
  last_error: dian_last_error,
});

/**
 * Adds the company and the sync state, which the full profile leaves out of its nested `software`
 * because it has them elsewhere.
 */
export const softwareOf = (company: CompanyRecord) => ({
  ...softwareMembers(company),
  company_id: company.company_id,
  ...syncStateOf(company),
});

/**
 * The columns belong to the company itself, so it has one resolution, and the company's id serves
 * as the resolution's id. Only null or undefined becomes an empty string: a `numbering_from` of 0
 * stays 0.
 */
const resolutionMembers = (company: CompanyRecord) => ({
  id: company.company_id,
  type_document_id: '1',
  resolution: company.resolution_number ?? '',
  prefix: company.numbering_prefix ?? '',
  resolution_date: company.resolution_date ?? '',
  technical_key: company.technical_key ?? '',
  from: company.numbering_from ?? '',
  to: company.numbering_to ?? '',
  date_from: company.resolution_from ?? '',
  date_to: company.resolution_to ?? '',
});

export const resolutionOf = (company: CompanyRecord) => ({
  ...resolutionMembers(company),
  ...syncStateOf(company),
});

/** Company data for the connector's clients. The API key of the billing service never leaves the server. */
export function formatCompanyForClient(company: CompanyRecord) {
  const configuration = buildDianConfiguration(company);
  // The order of the spreads matters, because a later member replaces an earlier one of the same
  // name; in `dian`, the configuration wins. `id` is the billing service's id once the company has
  // one, and the local id until then, so use `local_company_id` to find the record.
  return {
    id: company.dian_company_id ?? company.company_id,
    company_id: company.company_id,
    local_company_id: company.company_id,
    type_document_identification_id: '31',
    ...pick(company, PROFILE_FIELDS),
    country: '46',
    municipality_code: company.municipality_id,
    ...SHARED_TAX_CODES,
    ...pick(company, TAX_AUTHORITY_FIELDS),
    dian_configuration: configuration,
    software: softwareMembers(company),
    resolution: resolutionMembers(company),
    dian: {
      company_id: company.dian_company_id,
      key_prefix: company.dian_key_prefix,
      certificate_uploaded: company.dian_certificate_uploaded,
      ...syncStateOf(company),
      last_validation_at: company.dian_last_validation_at,
      ...configuration,
    },
  };
}
