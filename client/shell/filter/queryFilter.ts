import type { Translate } from '../texts/translator.ts';
import { readAmount, readQuantity, readSigned } from '../values/amounts.ts';
import { foldText } from '../values/foldText.ts';

const NUMBER_OPERATORS = ['gte', 'lte', 'equals', 'between'] as const;

/** Operators for each type of field. */
const OPERATORS = {
  text: ['contains', 'equals', 'in'],
  number: NUMBER_OPERATORS,
  money: NUMBER_OPERATORS,
  /** One of two texts, such as "with photo" and "without photo". */
  boolean: ['equals'],
} as const;

export type Operator = (typeof OPERATORS)[keyof typeof OPERATORS][number];

/** A property of a row that rules can filter by. */
export interface QueryField<Row> {
  value: string;
  label: string;
  type: keyof typeof OPERATORS;
  /** The value in a row, in the words that the list shows. A row can have several texts, and any of them matches. */
  read: (row: Row) => string | number | readonly string[] | null | undefined;
  /** Normalizes texts before they are compared. By default, accents and capitals do not matter. */
  fold?: (text: string) => string;
  /** Allowed operators, if not all of the type's. */
  operators?: readonly [Operator, ...Operator[]];
  /** The possible values, if they are a few fixed words of the server. */
  options?: readonly FieldOption[];
}

export type FieldOption = readonly [value: string, text: string];

export type QueryFields<Row> = readonly [QueryField<Row>, ...QueryField<Row>[]];

export interface QueryRule {
  id: number;
  /** How the rule is combined with the rules before it. */
  connector: 'and' | 'or';
  field: string;
  operator: Operator;
  /** Typed or chosen values: any number of texts for "in", two bounds for "between", else one text. */
  values: readonly string[];
}

let lastId = 0;

export function newRule<Row>([field]: QueryFields<Row>): QueryRule {
  lastId += 1;
  return {
    id: lastId,
    connector: 'and',
    field: field.value,
    operator: defaultOperatorOf(operatorsOf(field)),
    values: [],
  };
}

export const operatorsOf = <Row>({ type, operators }: QueryField<Row>): readonly [Operator, ...Operator[]] =>
  operators ?? OPERATORS[type];

/** The operator of a new rule: "in" where the field has it, because texts are then chosen from a list. */
const defaultOperatorOf = (operators: readonly [Operator, ...Operator[]]): Operator =>
  operators.includes('in') ? 'in' : operators[0];

export const fieldOf = <Row>(
  { field }: Pick<QueryRule, 'field'>,
  fields: QueryFields<Row>,
): QueryField<Row> => fields.find(({ value }) => value === field) ?? fields[0];

/** Clears the values after the field or the operator has changed, and picks an operator that the field has. */
export function resetQueryRule<Row>(rule: QueryRule, fields: QueryFields<Row>): QueryRule {
  const operators = operatorsOf(fieldOf(rule, fields));
  const operator = operators.find(each => each === rule.operator) ?? defaultOperatorOf(operators);
  return { ...rule, operator, values: [] };
}

/** Rules without a value are ignored. */
export const activeQueryRules = (rules: readonly QueryRule[]) =>
  rules.filter(({ values }) => values.some(value => value.trim() !== ''));

export const isNumeric = <Row>({ type }: QueryField<Row>) => type === 'number' || type === 'money';

/** Parses a typed bound: empty text is 0, and unreadable text is NaN. */
export function readBound(typed: string, { type }: Pick<QueryField<never>, 'type'>): number {
  if (typed.trim() === '') return 0;
  return (type === 'money' ? readAmount(typed) : readSigned(typed, readQuantity)) ?? Number.NaN;
}

export const hasUnreadableBound = <Row>({ values }: Pick<QueryRule, 'values'>, field: QueryField<Row>) =>
  isNumeric(field) && values.some(typed => Number.isNaN(readBound(typed, field)));

const textsOf = <Row>(row: Row, { read }: QueryField<Row>): string[] => [read(row) ?? ''].flat().map(String);

function matchesQueryRule<Row>(row: Row, { operator, values }: QueryRule, field: QueryField<Row>): boolean {
  if (isNumeric(field)) {
    const bounds = values.map(typed => readBound(typed, field));
    return matchesNumber(Number(field.read(row) ?? 0), operator, bounds);
  }
  const { fold = foldText } = field;
  const texts = textsOf(row, field).map(fold);
  const matches = (text: string, wanted: string) =>
    operator === 'contains' ? text.includes(wanted) : text === wanted;
  return values.map(fold).some(wanted => texts.some(text => matches(text, wanted)));
}

function matchesNumber(number: number, operator: Operator, [from = 0, to = 0]: number[]): boolean {
  switch (operator) {
    case 'gte':
      return number >= from;
    case 'lte':
      return number <= from;
    case 'between':
      return number >= Math.min(from, to) && number <= Math.max(from, to);
    default:
      return number === from;
  }
}

/** Evaluates the rules from left to right: "a or b and c" means "(a or b) and c". */
export const matchesQueryRules = <Row>(row: Row, rules: readonly QueryRule[], fields: QueryFields<Row>) =>
  rules.reduce((result, rule, index) => {
    const matches = matchesQueryRule(row, rule, fieldOf(rule, fields));
    if (index === 0) return matches;
    return rule.connector === 'or' ? result || matches : result && matches;
  }, true);

/** The distinct texts of a field, each as the first row writes it. */
export function buildFieldOptions<Row>(rows: readonly Row[], field: QueryField<Row>): string[] {
  const { fold = foldText } = field;
  const texts = rows.flatMap(row => textsOf(row, field).map(text => text.trim())).filter(Boolean);
  const firstForms = new Map(texts.toReversed().map(text => [fold(text), text]));
  return [...firstForms.values()].sort(new Intl.Collator('es').compare);
}

/** "Costo entre 1.000 y 5.000", or "Categoria en Aseo, Bebidas". */
export function describeQueryRule<Row>(
  { operator, values }: QueryRule,
  { label }: QueryField<Row>,
  t: Translate,
): string {
  const [from, to] = values;
  const wanted =
    operator === 'between' ? t('queryFilter.bounds', { from: from || 0, to: to || 0 }) : values.join(', ');
  return `${label} ${t(`queryFilter.signs.${operator}`)} ${wanted}`;
}
