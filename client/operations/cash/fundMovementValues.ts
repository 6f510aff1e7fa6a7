import { readAmount } from '../../shell/values/amounts.ts';
import type { Fund, MovementCategory, MovementType, OperationalCycle } from './funds.ts';
import type { useFundMovementLists } from './useFundMovementLists.ts';

/** What belongs to one movement only. The rest stays for the next one. */
export const NO_DETAILS = {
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
  ...NO_DETAILS,
};

/** What the form of a movement holds, as it is typed and chosen. */
export type FundMovementValues = typeof newFundMovement;

/** The codes of the funds that rights speak of. */
const FUNDS = ['inventory', 'profit'];

const mayBookInto = (fund: string, actions: readonly string[]) => actions.includes(`${fund}.create`);

export const mayBook = (actions: readonly string[]) => FUNDS.some(fund => mayBookInto(fund, actions));

/** Whoever may book into a fund also sees it. */
export const seesFunds = (actions: readonly string[]) =>
  FUNDS.some(fund => mayBookInto(fund, actions) || actions.includes(`${fund}.read`));

/** Rights that speak of neither entries nor exits leave both to the fund. */
function allowedTypes(actions: readonly string[]): MovementType[] {
  const mayEnter = actions.includes('movement.entry.create');
  const mayLeave = actions.includes('movement.exit.create');
  if (mayEnter === mayLeave) return ['IN', 'OUT'];
  return mayEnter ? ['IN'] : ['OUT'];
}

const fits = (category: MovementCategory, type: MovementType, fund: Fund | undefined) =>
  category.is_active &&
  [null, type].includes(category.default_movement_type as MovementType | null) &&
  [null, fund?.code].includes(category.default_fund_code);

/** The chosen row, or the first one where it is not offered any more. */
const chosenOf = <Row>(rows: readonly Row[], key: keyof Row, chosen: string) =>
  rows.find(row => String(row[key]) === chosen) ?? rows[0];

/** What the user can choose now, and what is chosen: each choice narrows those after it. */
export function choicesOf(
  values: FundMovementValues,
  { funds, categories, methods }: ReturnType<typeof useFundMovementLists>['lists'],
  actions: readonly string[],
) {
  const types = allowedTypes(actions);
  const type = types.find(each => each === values.movement_type) ?? types[0] ?? 'OUT';
  const writable = funds.filter(fund => fund.is_active && mayBookInto(fund.code, actions));
  const fund = chosenOf(writable, 'fund_id', values.fund_id);
  const fitting = categories.filter(category => fits(category, type, fund));
  // A chosen category that does not fit has to be replaced by hand: the first one would book the money as something else.
  const isChosen = (row: MovementCategory) => String(row.category_id) === values.category_id;
  const category = values.category_id ? fitting.find(isChosen) : fitting[0];
  const method = chosenOf(methods, 'payment_method_id', values.payment_method_id);
  return { types, type, funds: writable, fund, categories: fitting, category, methods, method };
}

/** What the server books. */
export function fundMovementOf(
  values: FundMovementValues,
  { type, fund, category, method }: ReturnType<typeof choicesOf>,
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
