/*
 * Runs request bodies through the validation schemas, where refused ones must give the exact
 * message and accepted ones must come back unchanged. Each refused body breaks one rule, mostly by
 * a single changed field in an otherwise valid record.
 */
import { expect, test } from 'vitest';
import {
  clientSchemas,
  companySchemas,
  fileSchemas,
  locationSchemas,
  paymentMethodSchemas,
  productSchemas,
  settingSchemas,
  stockMovementSchemas,
  userSchemas,
} from '../../server/utils/validationSchemas.ts';

const user = { username: 'ana', password: 'long enough' };
/**
 * The negative quantity is valid, so the refused movements below fail only for the field they
 * override.
 */
const movement = { product_id: 1, location_id: 1, quantity: -2, movement_type: 'IN' };

test.each([
  ['Company name must not exceed 255 characters', companySchemas.create, { name: 'x'.repeat(256) }],
  ['Company name must be at least 1 characters', companySchemas.update, { name: '' }],
  ['Address is too long', companySchemas.update, { address: 'x'.repeat(65_536) }],
  ['Logo URL must be a valid URL', companySchemas.update, { logo_url: 'logo.png' }],
  ['Username is required', userSchemas.create, { ...user, username: '' }],
  ['Full name must be at least 2 characters', userSchemas.create, { ...user, full_name: 'A' }],
  ['At least one field is required', userSchemas.update, {}],
  ['Company ID is required', locationSchemas.create, { name: 'Bodega' }],
  ['Please provide a valid email address', clientSchemas.update, { email: 'ana@shop' }],
  ['Cost price must be greater than or equal to 0', productSchemas.update, { cost_price: -1 }],
  ['Product ID must be an integer', stockMovementSchemas.create, { ...movement, product_id: 1.5 }],
  [
    'Movement type must be one of: IN, OUT',
    stockMovementSchemas.create,
    { ...movement, movement_type: 'in' },
  ],
  ['File URL is required', fileSchemas.update, { file_url: '' }],
])('a record is refused with "%s"', (message, schema, body) => {
  // The whole list is compared, so an empty username must give the one message that it is
  // required, without a second about its length. A body that passes has no error, and undefined
  // fails the comparison.
  expect(schema.safeParse(body).error?.issues.map(issue => issue.message)).toEqual([message]);
});

test.each([
  ['a user of no company', userSchemas.create, { ...user, full_name: '', company_id: null }],
  ['an empty change of a setting', settingSchemas.update, {}],
  ['a client with a blank e-mail', clientSchemas.update, { email: '   ' }],
  ['a movement of less than nothing', stockMovementSchemas.create, movement],
  ['a new name for a payment method', paymentMethodSchemas.update, { name: 'Nequi' }],
])('%s is accepted as it is', (_, schema, body) => {
  // Blanks are not trimmed and null stays null. The payment method's update must not gain
  // is_active either, or a mere renaming would also set that field.
  expect(schema.parse(body)).toEqual(body);
});

test('a new payment method is active', () => {
  const method = { company_id: 1, name: 'Nequi', type: 'OTHER' };
  // Only creation fills in is_active when the body leaves it out.
  expect(paymentMethodSchemas.create.parse(method)).toEqual({ ...method, is_active: true });
});
