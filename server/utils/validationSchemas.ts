/*
 * Builds Zod schemas out of small field builders, so that limits and error messages are worded in
 * one place. A builder takes a label for its messages and, for texts, a name that selects the
 * limits in `VALIDATION`. The field builders are combined by `named`, which makes a pair of create
 * and update schemas, and by `owned`, which adds the company to the create schema. Everything is
 * built once when the module loads, so the builders must stand above the exported schemas that
 * call them.
 */
import { z } from 'zod';
import { isEmail } from '../../shared/email.ts';
import { ENUMS, VALIDATION } from './constants.ts';

// Schemas of request bodies. The server itself does not use them: its models and services validate what they store.

type NameIn<Key> = Key extends `${infer Name}_MAX_LENGTH` ? Name : never;
/** Name of a text with length limits in `VALIDATION`. */
type LimitedText = NameIn<keyof typeof VALIDATION>;

/**
 * The wider type lets `text` look up a minimum that may not be defined; such a text has a minimum
 * of 0.
 */
const LIMITS: Record<string, number> = VALIDATION;
const INVALID_EMAIL = 'Please provide a valid email address';

/**
 * `LimitedText` is derived from the keys that end in `_MAX_LENGTH`, so a text without a maximum
 * does not compile.
 */
function text(label: string, limited: LimitedText) {
  const least = LIMITS[`${limited}_MIN_LENGTH`] ?? 0;
  const most = VALIDATION[`${limited}_MAX_LENGTH`];
  // A limit of 255 is named in the message, but one of 1000 or more is not.
  const tooLong = most >= 1000 ? 'is too long' : `must not exceed ${most} characters`;
  return z
    .string()
    .min(least, `${label} must be at least ${least} characters`)
    .max(most, `${label} ${tooLong}`);
}

/**
 * No base is given, so the URL must be absolute: "logo.png" fails.
 */
const url = (label: string, limited: LimitedText) =>
  text(label, limited).refine(value => URL.canParse(value), `${label} must be a valid URL`);

/**
 * A blank text passes the address check, as null and a missing value do. Trimming serves only that
 * test: an address with spaces around it is refused.
 */
const email = (limited: LimitedText) =>
  text('Email', limited)
    .refine(value => value.trim() === '' || isEmail(value), INVALID_EMAIL)
    .nullish();

/**
 * The empty string is an alternative of its own, because a minimum length or the URL check would
 * refuse an empty form field.
 */
const optional = (field: z.ZodString) => field.or(z.literal('')).nullish();
const note = (label: string, limited: LimitedText) => optional(text(label, limited));

/** Separate error messages for a missing value and for a wrong type. */
const messages = (label: string, wrongKind?: string) => ({
  // Without `wrongKind` the result is undefined for a wrong type, and Zod uses its own message.
  // Null counts as a wrong type, not as missing.
  error: ({ input }: { input?: unknown }) =>
    input === undefined ? `${label} is required` : wrongKind && `${label} ${wrongKind}`,
});

const filled = (label: string) => z.string(messages(label)).min(1, `${label} is required`);
/**
 * The pipe checks the limits only after `filled` has passed, so an empty text gets one message and
 * not also the one about the minimum.
 */
const required = (label: string, limited: LimitedText) => filled(label).pipe(text(label, limited));

/**
 * Nothing is converted: the string "5" is refused, and so are 0 and 1.5.
 */
const key = (label: string) =>
  z
    .number(messages(label, 'must be a number'))
    .refine(Number.isInteger, `${label} must be an integer`)
    .positive(`${label} must be a positive number`);

/**
 * Negative amounts pass. The message has "two" as fixed text, so it must change together with
 * `DECIMAL_SCALE`.
 */
const amount = (label: string) =>
  z
    .number(messages(label, 'must be a number'))
    .multipleOf(10 ** -VALIDATION.DECIMAL_SCALE, `${label} must have at most two decimal places`);

const amountFromZero = (label: string) =>
  amount(label).min(0, `${label} must be greater than or equal to 0`).nullish();

const oneOf = <const Word extends string>(label: string, words: readonly Word[]) =>
  z.enum(words, messages(label, `must be one of: ${words.join(', ')}`));

/** Schema of an update: all fields are optional, but at least one is required. */
const changes = <Fields extends z.ZodRawShape>(fields: Fields) =>
  z
    .object(fields)
    .partial()
    .refine(body => Object.keys(body).length > 0, 'At least one field is required');

/** Schemas to create and update a record with a name. */
const named = <Fields extends z.ZodRawShape>(label: string, limited: LimitedText, fields: Fields) => ({
  create: z.object({ name: required(label, limited), ...fields }),
  update: changes({ name: text(label, limited), ...fields }),
});

/** Schemas of a named record that belongs to a company. Updates cannot change the company. */
function owned<Fields extends z.ZodRawShape>(label: string, limited: LimitedText, fields: Fields) {
  // Zod drops unknown keys before `changes` counts them, so an update with nothing but
  // `company_id` fails as empty.
  const { create, update } = named(label, limited, fields);
  return { create: create.extend({ company_id: key('Company ID') }), update };
}

const personal = {
  email: email('EMAIL'),
  full_name: note('Full name', 'FULL_NAME'),
  company_id: key('Company ID').nullish(),
};

/**
 * Login checks only that the password is not empty; the length limits apply where one is set.
 */
export const userSchemas = {
  create: z.object({
    username: required('Username', 'USERNAME'),
    password: required('Password', 'PASSWORD'),
    ...personal,
  }),
  update: changes({
    username: text('Username', 'USERNAME'),
    password: text('Password', 'PASSWORD'),
    ...personal,
  }),
  login: z.object({ email: filled('Email').refine(isEmail, INVALID_EMAIL), password: filled('Password') }),
};

export const companySchemas = named('Company name', 'COMPANY_NAME', {
  email: email('COMPANY_EMAIL'),
  phone: note('Phone', 'COMPANY_PHONE'),
  address: note('Address', 'COMPANY_ADDRESS'),
  logo_url: optional(url('Logo URL', 'COMPANY_LOGO_URL')),
  currency: note('Currency', 'COMPANY_CURRENCY'),
  date_format: note('Date format', 'COMPANY_DATE_FORMAT'),
  timezone: note('Timezone', 'COMPANY_TIMEZONE'),
});

/**
 * Built with `named`, so a role takes no `company_id`.
 */
export const roleSchemas = named('Role name', 'ROLE_NAME', {
  description: note('Description', 'ROLE_DESCRIPTION'),
});

export const locationSchemas = owned('Location name', 'LOCATION_NAME', {
  address: note('Address', 'LOCATION_ADDRESS'),
  phone: note('Phone', 'LOCATION_PHONE'),
});

export const supplierSchemas = owned('Supplier name', 'SUPPLIER_NAME', {
  contact_name: note('Contact name', 'SUPPLIER_CONTACT_NAME'),
  email: email('SUPPLIER_EMAIL'),
  phone: note('Phone', 'SUPPLIER_PHONE'),
  address: note('Address', 'SUPPLIER_ADDRESS'),
});

export const clientSchemas = owned('Client name', 'CLIENT_NAME', {
  contact_name: note('Contact name', 'CLIENT_CONTACT_NAME'),
  email: email('CLIENT_EMAIL'),
  phone: note('Phone', 'CLIENT_PHONE'),
  address: note('Address', 'CLIENT_ADDRESS'),
});

export const categorySchemas = owned('Category name', 'CATEGORY_NAME', {
  description: note('Description', 'CATEGORY_DESCRIPTION'),
});

export const productSchemas = owned('Product name', 'PRODUCT_NAME', {
  category_id: key('Category ID').nullish(),
  sku: note('SKU', 'PRODUCT_SKU'),
  description: note('Description', 'PRODUCT_DESCRIPTION'),
  unit: note('Unit', 'PRODUCT_UNIT'),
  cost_price: amountFromZero('Cost price'),
  selling_price: amountFromZero('Selling price'),
});

const stock = {
  quantity: amountFromZero('Quantity'),
  reserved_quantity: amountFromZero('Reserved quantity'),
};

/**
 * Location and product are set only at creation; an update drops them and needs at least one of
 * the two quantities.
 */
export const inventorySchemas = {
  create: z.object({ location_id: key('Location ID'), product_id: key('Product ID'), ...stock }),
  update: changes(stock),
};

/**
 * The quantity uses `amount`, not `amountFromZero`: it is required and can be negative.
 */
export const stockMovementSchemas = {
  create: z.object({
    product_id: key('Product ID'),
    location_id: key('Location ID'),
    quantity: amount('Quantity'),
    movement_type: oneOf('Movement type', ENUMS.MOVEMENT_TYPE),
    reference_id: key('Reference ID').nullish(),
    reference_type: oneOf('Reference type', ENUMS.REFERENCE_TYPE).nullish(),
    created_by: key('Created by').nullish(),
  }),
};

const settingValue = { setting_value: note('Setting value', 'SETTING_VALUE') };

/**
 * The update is a plain object without `changes`, so an empty body passes here.
 */
export const settingSchemas = {
  create: z.object({
    company_id: key('Company ID'),
    setting_key: required('Setting key', 'SETTING_KEY'),
    ...settingValue,
  }),
  update: z.object(settingValue),
};

const file = {
  file_url: filled('File URL').pipe(url('File URL', 'FILE_URL')),
  alt_text: note('Alt text', 'FILE_ALT_TEXT'),
};

/**
 * An update can omit `file_url`, but one that is sent must be a filled, valid URL.
 */
export const fileSchemas = {
  create: z.object({ ...file, uploaded_by: key('Uploaded by').nullish() }),
  update: changes(file),
};

const isActive = z.boolean('is_active must be a boolean value');
const paymentMethod = owned('Payment method name', 'PAYMENT_METHOD_NAME', {
  type: oneOf('Payment method type', ENUMS.PAYMENT_METHOD_TYPE),
  is_active: isActive,
});

/**
 * The default belongs to creation only. Among the shared fields it would also fill updates, and
 * renaming an inactive method would activate it.
 */
export const paymentMethodSchemas = {
  ...paymentMethod,
  create: paymentMethod.create.extend({ is_active: isActive.default(true) }),
};

export const orderSchemas = {};
export const orderItemSchemas = {};
