import { db } from '../../lib/database.ts';
import { containing } from '../../lib/model/conditions.ts';
import { Product } from '../../model/catalog/product.ts';

/** Filter rule that the user adds to the selling report. */
interface AdvancedFilterRule {
  field: Field;
  operator: Operator;
  value: string;
}

const TEXT_FIELDS = ['product', 'sku', 'customer', 'invoice', 'status', 'paymentStatus'] as const;
const NUMBERS = { quantity: 'items.quantity', total: 'items.line_total' };
const COMPARISONS = { equals: '=', gte: '>=', lte: '<=' };

type TextField = (typeof TEXT_FIELDS)[number];
type Field = TextField | keyof typeof NUMBERS;
type Operator = 'contains' | keyof typeof COMPARISONS;

const allowedAdvancedFields: readonly unknown[] = [...TEXT_FIELDS, ...Object.keys(NUMBERS)];
const allowedAdvancedOperators: readonly unknown[] = ['contains', ...Object.keys(COMPARISONS)];
const MAX_RULES = 12;

/** Reads the filter rules of a query. Invalid rules are ignored. */
export function parseAdvancedFilters(given: unknown): AdvancedFilterRule[] {
  return readList(given)
    .map(rule => ({ ...Object(rule), value: String(Object(rule).value ?? '').trim() }))
    .filter(
      ({ field, operator, value }) =>
        allowedAdvancedFields.includes(field) && allowedAdvancedOperators.includes(operator) && value,
    )
    .slice(0, MAX_RULES);
}

function readList(given: unknown): unknown[] {
  try {
    const list = typeof given === 'string' ? JSON.parse(given) : given;
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** Additional SQL conditions on `sales` and `items`, each beginning with AND, with their parameters. */
export interface SqlFilter {
  sql: string;
  values: Record<string, unknown>;
}

// Names are searched once in the few products, clients and locations, instead of in each of a million lines. The unary
// plus keeps SQLite on the index that joins lines to sales: access through thousands of products would be very slow.
export const ofProductsSql = (condition = '1 = 1') =>
  `+items.product_id IN (SELECT product_id FROM products WHERE company_id = :companyId AND (${condition}))`;
const ofClientsSql = (condition: string) =>
  `sales.client_id IN (SELECT client_id FROM clients WHERE company_id = :companyId AND (${condition}))`;
const atLocationsSql = (condition: string) =>
  `sales.location_id IN (SELECT location_id FROM locations WHERE company_id = :companyId AND ${condition})`;

/** Invoice numbers and states have no accents, so SQLite can use its native LIKE, which is many times faster. */
const codeLikeSql = (column: string, pattern: string) =>
  db.dialect === 'sqlite' ? `${column} LIKE ${pattern}` : db.sql.isLike(column, pattern);

/** Filter for lines that contain a text in the product, client, location, invoice number or state. */
export async function searchFilter(company_id: number, text: string): Promise<SqlFilter> {
  const has = (column: string) => db.sql.isLike(column, ':search');
  // If no product contains the text, the condition on products is left out, so that only the sales are searched and not
  // their lines.
  const isInProducts = await Product.count({
    company_id,
    or: [{ name: containing(text) }, { sku: containing(text) }],
  });
  const places = [
    ...(isInProducts ? [ofProductsSql(`${has('name')} OR ${has('sku')}`)] : []),
    ofClientsSql(`${has('name')} OR ${has('email')}`),
    atLocationsSql(has('name')),
    ...['invoice_number', 'status', 'payment_status'].map(column =>
      codeLikeSql(`sales.${column}`, ':search'),
    ),
  ];
  return { sql: ` AND (${places.join(' OR ')})`, values: { search: containing(text).value } };
}

/** SQL filters of the rules. */
export const applySellingAdvancedFilters = (rules: readonly AdvancedFilterRule[]): SqlFilter[] =>
  dropReplacedRules(rules).map((rule, index) => filterOf(rule, `rule${index}`));

const isNumeric = (field: Field): field is keyof typeof NUMBERS => field in NUMBERS;
const REPEATABLE_FIELDS: readonly Field[] = ['product', 'sku', 'customer'];

/**
 * Drops rules that a later one replaces. A sale has one number and one state, so the last rule on each counts. An
 * amount has one lower and one upper bound, or one exact value.
 */
function dropReplacedRules(rules: readonly AdvancedFilterRule[]) {
  const readable = rules.filter(
    ({ field, operator, value }) =>
      !isNumeric(field) || (operator !== 'contains' && Number.isFinite(Number(value))),
  );
  return readable.filter((rule, index) => !readable.slice(index + 1).some(later => replaces(later, rule)));
}

const replaces = (later: AdvancedFilterRule, { field, operator }: AdvancedFilterRule) =>
  later.field === field &&
  !REPEATABLE_FIELDS.includes(field) &&
  (!isNumeric(field) || later.operator === operator || [later.operator, operator].includes('equals'));

function filterOf({ field, operator, value }: AdvancedFilterRule, name: string): SqlFilter {
  const where = (condition: string, wanted: unknown) => ({
    sql: ` AND ${condition}`,
    values: { [name]: wanted },
  });
  if (isNumeric(field)) {
    return where(
      `${NUMBERS[field]} ${COMPARISONS[operator as keyof typeof COMPARISONS]} :${name}`,
      Number(value),
    );
  }
  if (field === 'status') return where(`sales.status = :${name}`, value.toUpperCase());
  if (field === 'paymentStatus') return where(`sales.payment_status = :${name}`, value.toUpperCase());
  const isExact = operator === 'equals';
  const matches = (column: string) =>
    isExact ? db.sql.isSameText(column, `:${name}`) : db.sql.isLike(column, `:${name}`);
  // Invoice numbers are in capitals. An index finds an exact one.
  if (field === 'invoice' && isExact) return where(`sales.invoice_number = :${name}`, value.toUpperCase());
  const conditions = {
    product: ofProductsSql(matches('name')),
    sku: ofProductsSql(matches('sku')),
    customer: ofClientsSql(matches('name')),
    invoice: codeLikeSql('sales.invoice_number', `:${name}`),
  };
  return where(conditions[field], isExact ? value : containing(value).value);
}
