import {
  boolean,
  boundedText,
  date,
  dateTime,
  integer,
  longText,
  oneOf,
  text,
} from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { DEFAULTS, VALIDATION } from '../../utils/constants.ts';
import { encrypted } from '../../utils/credentials.ts';

/** A blank text is valid and means no logo. */
const isLogoAddress = (address: string) => /^(\s*$|https?:\/\/|\/)/.test(address);

/** The organisation of a shop, which owns all other records, with its profile for electronic invoicing. */
export const Company = defineModel('Company', {
  table: 'companies',
  key: 'company_id',
  columns: {
    name: boundedText(VALIDATION.COMPANY_NAME_MIN_LENGTH, VALIDATION.COMPANY_NAME_MAX_LENGTH)
      .notEmpty()
      .beforeSave(name => name.trim()),
    email: text(VALIDATION.COMPANY_EMAIL_MAX_LENGTH)
      .nullable()
      .email()
      .beforeSave(email => email.toLowerCase()),
    phone: boundedText(0, VALIDATION.COMPANY_PHONE_MAX_LENGTH).nullable(),
    address: longText().nullable().length(0, VALIDATION.COMPANY_ADDRESS_MAX_LENGTH),
    logo_url: text(VALIDATION.COMPANY_LOGO_URL_MAX_LENGTH)
      .nullable()
      .rule(isLogoAddress, 'Logo URL must be a valid URL or path'),
    currency: boundedText(3, VALIDATION.COMPANY_CURRENCY_MAX_LENGTH).nullable().default(DEFAULTS.CURRENCY),
    date_format: boundedText(0, VALIDATION.COMPANY_DATE_FORMAT_MAX_LENGTH)
      .nullable()
      .default(DEFAULTS.DATE_FORMAT),
    timezone: boundedText(0, VALIDATION.COMPANY_TIMEZONE_MAX_LENGTH).nullable().default(DEFAULTS.TIMEZONE),

    identification_number: text(50).nullable(),
    dv: text(2).nullable(),
    merchant_registration: text(100).nullable(),
    municipality_id: text(50).nullable(),
    type_environment_id: text(10).nullable(),
    type_organization_id: text(20).nullable(),
    type_regime_id: text(50).nullable(),
    type_liability: text(255).nullable(),
    industry_classification_code_id: text(255).nullable(),

    software_id: text(100).nullable(),
    software_pin: text(100).nullable().storedAs(encrypted).hidden(),
    technical_key: longText().nullable().storedAs(encrypted).hidden(),
    test_set_id: text(100).nullable(),
    numbering_prefix: text(20).nullable(),
    numbering_from: integer().nullable(),
    numbering_to: integer().nullable(),
    resolution_number: text(100).nullable(),
    resolution_date: date().nullable(),
    resolution_from: date().nullable(),
    resolution_to: date().nullable(),

    dian_company_id: integer().nullable(),
    dian_api_key: longText().nullable().storedAs(encrypted).hidden(),
    dian_key_prefix: text(80).nullable(),
    dian_environment: oneOf('HABILITATION', 'PRODUCTION').default('HABILITATION'),
    dian_certificate_uploaded: boolean().default(false),
    /** Company data last sent to the billing service, as JSON. */
    dian_told: longText().nullable().storedAs(encrypted).hidden(),
    dian_ready: boolean().default(false),
    dian_last_validation_at: dateTime().nullable(),
    dian_last_error: longText().nullable().truncated(),

    /** If false, no user of the company can sign in or use the server. */
    is_active: boolean().default(true),
  },
  indexes: [['name'], ['email']],
  relations: {
    users: hasMany('User', 'company_id'),
    locations: hasMany('Location', 'company_id'),
    suppliers: hasMany('Supplier', 'company_id'),
    categories: hasMany('Category', 'company_id'),
    products: hasMany('Product', 'company_id'),
    settings: hasMany('Setting', 'company_id'),
    posSales: hasMany('PosSale', 'company_id'),
  },
});

/** Include clause that adds the company's name to a record. */
export const WITH_COMPANY = { company: { columns: ['company_id', 'name'] } } as const;
