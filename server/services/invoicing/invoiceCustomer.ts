import { type JsonRecord, omitEmpty, pick } from '../../utils/input.ts';
import { textOf } from './taxValues.ts';

/** Customer of invoices without a named customer, as the tax authority defines it. */
export const FINAL_CONSUMER = {
  name: 'Consumidor final',
  identification_number: '222222222222',
};

/** Types of identification documents and organizations, as the tax authority numbers them. */
const IDENTITY_CARD = '13';
const TAX_NUMBER = '31';
/** Passports, and identity cards and tax numbers of other countries. */
const FOREIGN_DOCUMENTS = ['41', '42', '50'];
const LEGAL_PERSON = '1';

/** Numbers of identity cards have up to eight digits, or ten that begin with 1. */
const IDENTITY_CARD_NUMBER = /^(\d{1,8}|1\d{9})$/;
const COMPANY_NUMBER = /^[89]\d{8}$/;

/**
 * Normalizes an identification number such as "52.123.456" or "900.555.112-4" to its digits. Only tax numbers have a check
 * digit, which is no part of the number. Foreign documents and numbers with letters stay as they were typed.
 */
export function normalizeIdentification(typed: unknown, documentType?: unknown) {
  const text = String(typed).replaceAll('.', '').replace(/\s+/g, ' ').trim();
  // A single digit after a blank is a check digit, too.
  const [, digits, checkDigit] = /^(\d[\d ]*?)(?: ?[- ] ?(\d))?$/.exec(text) ?? [];
  if (!digits || FOREIGN_DOCUMENTS.includes(String(documentType))) return { number: typed };
  return { number: digits.replaceAll(' ', ''), hasCheckDigit: checkDigit !== undefined };
}

export const isFinalConsumer = ({ identification_number }: JsonRecord) =>
  normalizeIdentification(identification_number).number === FINAL_CONSUMER.identification_number;

/** Customer of an invoice from a form. Types that the form does not choose follow from the identification number. */
export function customerOf(client: JsonRecord): JsonRecord {
  const { identification_number, document_type: chosenType } = client;
  const { number, hasCheckDigit } = normalizeIdentification(identification_number, chosenType);
  const isPerson = isFinalConsumer(client) || (!hasCheckDigit && IDENTITY_CARD_NUMBER.test(String(number)));
  const documentType = textOf(chosenType) ?? (isPerson ? IDENTITY_CARD : TAX_NUMBER);
  const isCompany = documentType === TAX_NUMBER && COMPANY_NUMBER.test(String(number));
  return omitEmpty({
    ...pick(client, ['name', 'email', 'phone', 'address']),
    identification_number: number,
    type_document_identification_id: documentType,
    type_organization_id: textOf(client.organization_type) ?? (isCompany ? LEGAL_PERSON : undefined),
    type_regime_id: client.tax_regime,
    city_id: client.municipality_code,
  });
}

/** Customer of an invoice, as `client` of the form that creates another one. */
export function clientOf(customer: JsonRecord): JsonRecord {
  const implied = customerOf(pick(customer, ['identification_number']));
  // Left out where the new invoice finds the same, so that a corrected number gets its own types.
  const chosen = (name: string) => (customer[name] === implied[name] ? undefined : customer[name]);
  return omitEmpty({
    ...pick(customer, ['name', 'identification_number', 'phone', 'address']),
    document_type: chosen('type_document_identification_id'),
    email: customer.email_of_client ? undefined : customer.email,
    organization_type: chosen('type_organization_id'),
    tax_regime: customer.type_regime_id,
    municipality_code: customer.city_id,
  });
}
