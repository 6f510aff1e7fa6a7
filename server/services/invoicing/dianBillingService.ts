import { db } from '../../lib/database.ts';
import { IntegrationError } from '../../lib/errors.ts';
import { Company } from '../../model/access/company.ts';
import { User } from '../../model/access/user.ts';
import { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { isMaskedCredential } from '../../utils/credentials.ts';
import { asJsonRecord, type JsonRecord, pick, readNumber } from '../../utils/input.ts';
import { getCompany } from '../access/companyService.ts';
import { createDefaultRoles } from '../access/defaultRoles.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { callBillingApi, DianBillingError } from './billingClient.ts';
import { formatCompanyForClient, PROFILE_FIELDS, resolutionOf, softwareOf } from './companyProfile.ts';
import { findExternalLastNumbers } from './dianDocumentNumbers.ts';
import { storeReadiness } from './readiness.ts';
import {
  type CompanyRecord,
  ensureRemoteCompany,
  SOFTWARE_FIELDS,
  trySync,
  updateRemoteConfiguration,
} from './remoteCompany.ts';
import { extractMunicipalityCode, firstFilled, normalizeDate, normalizeEnvironment } from './taxValues.ts';

const getCompanyForUser = ({ company_id }: RequestUser) => Company.findByKey(company_id);

export async function requireCompanyForUser(user: RequestUser): Promise<CompanyRecord> {
  const company = await getCompanyForUser(user);
  if (company) return company;
  throw new IntegrationError(400, 'Primero registra la empresa.');
}

/** Company profile with its account at the billing service. */
export async function getProfile(user: RequestUser) {
  const company = await getCompanyForUser(user);
  if (!company) return {};
  const profile = formatCompanyForClient(company);
  const { dian_api_key: apiKey, dian_company_id } = company;
  if (!apiKey || !dian_company_id) return profile;
  try {
    const reply = await callBillingApi('/api/auth/me', { apiKey, isConfidential: true });
    const { api_key: _, ...remote } = asJsonRecord(asJsonRecord(reply).data ?? reply);
    return { ...profile, remote };
  } catch (error) {
    if (!(error instanceof DianBillingError)) throw error;
    return { ...profile, dian: { ...profile.dian, last_error: error.message } };
  }
}

export async function saveCompanyProfile(user: RequestUser, form: JsonRecord) {
  const company = await saveOrCreateCompany(user, issuerOf(form));
  await trySync(company, async () => {
    await ensureRemoteCompany(company);
    await Company.update({ dian_last_error: null }, { company_id: company.company_id });
  });
  return formatCompanyForClient(await getCompany(company.company_id));
}

/** Columns of the members that the form contains. Undefined ones stay unchanged. */
function issuerOf(form: JsonRecord) {
  const { email, municipality_id, type_environment_id: environment } = form;
  const industries = form.industry_classification_code_id;
  return {
    ...pick(form, PROFILE_FIELDS),
    email: email === '' ? null : email,
    municipality_id: extractMunicipalityCode(municipality_id),
    dian_environment: environment === undefined ? undefined : normalizeEnvironment(environment),
    industry_classification_code_id: Array.isArray(industries)
      ? industries.join(';')
      : form.industry_clasifications || industries,
  } as Partial<CompanyRecord>;
}

/**
 * Creates a company for a user without one. The lock on the user prevents two companies from simultaneous first saves.
 */
function saveOrCreateCompany({ user_id, company_id }: RequestUser, issuer: Partial<CompanyRecord>) {
  return db.transaction(async () => {
    const person = await User.findByKey(user_id, { lock: true });
    const known = (await Company.findByKey(company_id)) ?? (await Company.findByKey(person?.company_id));
    if (known) {
      await known.save(issuer);
      return known;
    }
    const company = await Company.create(issuer as CompanyRecord);
    await createDefaultRoles(company.company_id);
    await User.update({ company_id: company.company_id }, { user_id });
    return company;
  });
}

export async function getSoftware(user: RequestUser) {
  const company = await getCompanyForUser(user);
  return company ? softwareOf(company) : {};
}

export async function saveSoftware(user: RequestUser, form: JsonRecord) {
  const company = await requireCompanyForUser(user);
  await company.save({
    software_id: firstFilled(form.identifier, form.software_id, form.id) as string,
    software_pin: changedCredential(firstFilled(form.pin, form.software_pin)),
    // The resolution form also contains the technical key, so a missing one stays unchanged.
    technical_key: changedCredential(form.technical_key),
    test_set_id: firstFilled(form.test_set_id, form.setTestId) as string,
  });
  await trySync(company, () => updateRemoteConfiguration(company, pick(company, SOFTWARE_FIELDS)));
  return softwareOf(await getCompany(company.company_id));
}

/** Undefined if the form returned the masked credential, which means that it stays unchanged. */
export const changedCredential = (value: unknown) =>
  isMaskedCredential(value) || value === undefined ? undefined : (value as string) || null;

export async function getResolution(user: RequestUser) {
  const company = await getCompanyForUser(user);
  return company ? resolutionOf(company) : {};
}

export async function saveResolution(user: RequestUser, form: JsonRecord) {
  const company = await requireCompanyForUser(user);
  const { company_id } = company;
  // Stores the last number under the previous prefix before the prefix changes.
  await DianSettings.update({ last_numbers: await findExternalLastNumbers(company) }, { company_id });
  const dayOf = (...values: unknown[]) => normalizeDate(firstFilled(...values)) ?? null;
  await company.save({
    technical_key: changedCredential(form.technical_key || undefined),
    numbering_prefix: firstFilled(form.prefix, form.numbering_prefix) as string,
    numbering_from: readNumber(firstFilled(form.from, form.numbering_from)) || null,
    numbering_to: readNumber(firstFilled(form.to, form.numbering_to)) || null,
    resolution_number: firstFilled(form.resolution, form.resolution_number) as string,
    resolution_date: dayOf(form.resolution_date),
    resolution_from: dayOf(form.date_from, form.resolution_from),
    resolution_to: dayOf(form.date_to, form.resolution_to),
  });
  const explicit = pick(company, ['technical_key', 'numbering_prefix', 'resolution_number']);
  await trySync(company, () => updateRemoteConfiguration(company, explicit));
  return resolutionOf(await getCompany(company.company_id));
}

export async function validateReady(user: RequestUser) {
  const company = await requireCompanyForUser(user);
  const readiness = await storeReadiness(company);
  return { ...readiness, company: formatCompanyForClient(company) };
}
