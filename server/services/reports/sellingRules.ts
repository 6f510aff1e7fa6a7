import { db } from '../../lib/database.ts';
import { containing } from '../../lib/model/conditions.ts';
import { Product } from '../../model/catalog/product.ts';

/** A rule by which somebody narrows the selling report. */
interface AdvancedFilterRule {
  field: Field;
  operator: Operator;
  value: string;
}

const TEXT_FIELDS = ['product', 'sku', 'customer', 'invoice', 'status', 'paymentStatus'] as const;
const NUMBERS = { quantity: 'items.quantity', total: 'items.line_total' };
const SIGNS = { equals: '=', gte: '>=', lte: '<=' };

type TextField = (typeof TEXT_FIELDS)[number];
type Field = TextField | keyof typeof NUMBERS;
type Operator = 'contains' | keyof typeof SIGNS;

const allowedAdvancedFields: readonly unknown[] = [...TEXT_FIELDS, ...Object.keys(NUMBERS)];
const allowedAdvancedOperators: readonly unknown[] = ['contains', ...Object.keys(SIGNS)];
const MOST_RULES = 12;

/** The rules in the query of a request. Whatever is none is passed over. */
export function parseAdvancedFilters(given: unknown): AdvancedFilterRule[] {
  return readList(given)
    .map(rule => ({ ...Object(rule), value: String(Object(rule).value ?? '').trim() }))
    .filter(
      ({ field, operator, value }) =>
        allowedAdvancedFields.includes(field) && allowedAdvancedOperators.includes(operator) && value,
    )
    .slice(0, MOST_RULES);
}

function readList(given: unknown): unknown[] {
  try {
    const list = typeof given === 'string' ? JSON.parse(given) : given;
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** Further conditions on `sales` and their `items`, each after an AND, with the values that they name. */
export interface Narrowing {
  sql: string;
  values: Record<string, unknown>;
}

// Names are looked for once among the few products, clients and places, and not again in each of a million lines.
// The plus keeps the lines on the index of their sales: through thousands of products it would take for ever.
export const ofProducts = (condition = '1 = 1') =>
  `+items.product_id IN (SELECT product_id FROM products WHERE company_id = :companyId AND (${condition}))`;
const ofClients = (condition: string) =>
  `sales.client_id IN (SELECT client_id FROM clients WHERE company_id = :companyId AND (${condition}))`;
const atLocations = (condition: string) =>
  `sales.location_id IN (SELECT location_id FROM locations WHERE company_id = :companyId AND ${condition})`;

/** Invoice numbers and states have no accents, and SQLite compares them by itself, many times faster. */
const isCodeLike = (column: string, pattern: string) =>
  db.dialect === 'sqlite' ? `${column} LIKE ${pattern}` : db.sql.isLike(column, pattern);

/** Lines that have a text anywhere in their words. */
export async function searchLines(company_id: number, text: string): Promise<Narrowing> {
  const has = (column: string) => db.sql.isLike(column, ':search');
  // Where no product has it, the sales alone decide, and nobody looks into all their lines.
  const isInProducts = await Product.count({
    company_id,
    or: [{ name: containing(text) }, { sku: containing(text) }],
  });
  const places = [
    ...(isInProducts ? [ofProducts(`${has('name')} OR ${has('sku')}`)] : []),
    ofClients(`${has('name')} OR ${has('email')}`),
    atLocations(has('name')),
    ...['invoice_number', 'status', 'payment_status'].map(column => isCodeLike(`sales.${column}`, ':search')),
  ];
  return { sql: ` AND (${places.join(' OR ')})`, values: { search: containing(text).value } };
}

/** What each of the rules asks for. */
export const applySellingAdvancedFilters = (rules: readonly AdvancedFilterRule[]): Narrowing[] =>
  withoutOverruled(rules).map((rule, index) => narrowingOf(rule, `rule${index}`));

const isNumeric = (field: Field): field is keyof typeof NUMBERS => field in NUMBERS;
const ADD_UP: readonly Field[] = ['product', 'sku', 'customer'];

/**
 * A sale has one number and one state, so the last rule on each of them counts. An amount has one lower and one upper
 * bound, or it is exact.
 */
function withoutOverruled(rules: readonly AdvancedFilterRule[]) {
  const readable = rules.filter(
    ({ field, operator, value }) =>
      !isNumeric(field) || (operator !== 'contains' && Number.isFinite(Number(value))),
  );
  return readable.filter((rule, index) => !readable.slice(index + 1).some(later => overrules(later, rule)));
}

const overrules = (later: AdvancedFilterRule, { field, operator }: AdvancedFilterRule) =>
  later.field === field &&
  !ADD_UP.includes(field) &&
  (!isNumeric(field) || later.operator === operator || [later.operator, operator].includes('equals'));

function narrowingOf({ field, operator, value }: AdvancedFilterRule, name: string): Narrowing {
  const where = (condition: string, wanted: unknown) => ({
    sql: ` AND ${condition}`,
    values: { [name]: wanted },
  });
  if (isNumeric(field)) {
    return where(`${NUMBERS[field]} ${SIGNS[operator as keyof typeof SIGNS]} :${name}`, Number(value));
  }
  if (field === 'status') return where(`sales.status = :${name}`, value.toUpperCase());
  if (field === 'paymentStatus') return where(`sales.payment_status = :${name}`, value.toUpperCase());
  const isExact = operator === 'equals';
  const matches = (column: string) => (isExact ? `${column} = :${name}` : db.sql.isLike(column, `:${name}`));
  const conditions = {
    product: ofProducts(matches('name')),
    sku: ofProducts(matches('sku')),
    customer: ofClients(matches('name')),
    invoice: isExact ? matches('sales.invoice_number') : isCodeLike('sales.invoice_number', `:${name}`),
  };
  return where(conditions[field], isExact ? value : containing(value).value);
}
