import { readAmount } from '../../shell/values/amounts.ts';
import type { Fund, MovementCategory, MovementType, OperationalCycle } from './fundTypes.ts';
import type { useFundMovementOptions } from './useFundMovementOptions.ts';

/** Fields that are cleared after each movement. The others keep their values for the next one. */
export const EMPTY_DETAILS = {
  amount: '',
  description: '',
  supplier_id: '',
  third_party_name: '',
  third_party_document: '',
};

export const newFundMovement = {
  movement_type: 'OUT' as MovementType,
  fund_id: '',
  category_id: '',
  payment_method_id: '',
  ...EMPTY_DETAILS,
};

/** Form values of a fund movement. */
export type FundMovementValues = typeof newFundMovement;

/** Codes of the funds that have rights of their own. */
const FUND_CODES = ['inventory', 'profit'];

const canRecordInto = (fund: string, actions: readonly string[]) => actions.includes(`${fund}.create`);

export const canRecordMovements = (actions: readonly string[]) =>
  FUND_CODES.some(fund => canRecordInto(fund, actions));

/** True if the user may see any fund. The right to record movements includes this. */
export const canSeeFunds = (actions: readonly string[]) =>
  FUND_CODES.some(fund => canRecordInto(fund, actions) || actions.includes(`${fund}.read`));

/** Types of movements that the user may record. With neither of the two rights, both types are allowed. */
function allowedTypes(actions: readonly string[]): MovementType[] {
  const mayEnter = actions.includes('movement.entry.create');
  const mayLeave = actions.includes('movement.exit.create');
  if (mayEnter === mayLeave) return ['IN', 'OUT'];
  return mayEnter ? ['IN'] : ['OUT'];
}

const isCategoryAllowed = (category: MovementCategory, type: MovementType, fund: Fund | undefined) =>
  category.is_active &&
  [null, type].includes(category.default_movement_type as MovementType | null) &&
  [null, fund?.code].includes(category.default_fund_code);

/** Selected row, or the first one if it is no longer available. */
const selectedOrFirst = <Row>(rows: readonly Row[], key: keyof Row, chosen: string) =>
  rows.find(row => String(row[key]) === chosen) ?? rows[0];

/** Options and selected records of the form. Each selection limits the options of the following fields. */
export function fundMovementChoicesOf(
  values: FundMovementValues,
  { funds, categories, methods }: ReturnType<typeof useFundMovementOptions>['lists'],
  actions: readonly string[],
) {
  const types = allowedTypes(actions);
  const type = types.find(each => each === values.movement_type) ?? types[0] ?? 'OUT';
  const writable = funds.filter(fund => fund.is_active && canRecordInto(fund.code, actions));
  const fund = selectedOrFirst(writable, 'fund_id', values.fund_id);
  const fitting = categories.filter(category => isCategoryAllowed(category, type, fund));
  // No default replaces a selected category that no longer fits: it would record the money as something else.
  const isChosen = (row: MovementCategory) => String(row.category_id) === values.category_id;
  const category = values.category_id ? fitting.find(isChosen) : fitting[0];
  const method = selectedOrFirst(methods, 'payment_method_id', values.payment_method_id);
  return { types, type, funds: writable, fund, categories: fitting, category, methods, method };
}

/** Request body of a fund movement. */
export function fundMovementBodyOf(
  values: FundMovementValues,
  { type, fund, category, method }: ReturnType<typeof fundMovementChoicesOf>,
  { cycle_id, terminal_id }: OperationalCycle,
) {
  const thirdParty = {
    third_party_name: values.third_party_name.trim() || undefined,
    third_party_document: values.third_party_document.trim() || undefined,
  };
  return {
    operational_cycle_id: cycle_id,
    terminal_id,
    fund_id: fund?.fund_id,
    category_id: category?.category_id,
    payment_method_id: method?.payment_method_id,
    movement_type: type,
    amount: readAmount(values.amount),
    description: values.description.trim() || undefined,
    ...(values.supplier_id ? { supplier_id: Number(values.supplier_id) } : thirdParty),
  };
}
