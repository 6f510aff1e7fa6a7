/*
 * Gives a company the two funds and twelve movement categories that cash bookings refer to by
 * code. The lists are fixed here, and the exported function copies them into rows of the company.
 * Once the last category is stored, further calls end after one count.
 */
import { CashFund } from '../../model/cash/cashFund.ts';
import { CashMovementCategory } from '../../model/cash/cashMovementCategory.ts';

const DEFAULT_FUNDS = [
  {
    code: 'inventory',
    name: 'Fondo de Inventario',
    description:
      'Dinero destinado a reinversion, recompra de productos y pagos relacionados con proveedores o abastecimiento.',
  },
  {
    code: 'profit',
    name: 'Fondo de Utilidad',
    description:
      'Dinero destinado a gastos operativos, arriendo, honorarios, servicios, retiros de ganancia y pagos administrativos.',
  },
];

/**
 * A null fund or type ties the category to no fund or direction, as with 'adjustment'.
 */
const category = (
  code: string,
  name: string,
  default_fund_code: 'inventory' | 'profit' | null,
  default_movement_type: 'IN' | 'OUT' | null,
) => ({ code, name, default_fund_code, default_movement_type });

/**
 * New categories belong at the end. One inserted earlier would stay missing in companies that
 * already have 'profit_income', because only the last code is looked up.
 */
const DEFAULT_CASH_CATEGORIES = [
  category('sale_inventory_recovery', 'Recuperación de inventario por venta', 'inventory', 'IN'),
  category('sale_profit', 'Utilidad por venta', 'profit', 'IN'),
  category('supplier_payment', 'Pago a proveedor', 'inventory', 'OUT'),
  category('inventory_purchase', 'Compra de inventario', 'inventory', 'OUT'),
  category('rent', 'Arriendo', 'profit', 'OUT'),
  category('fees', 'Honorarios', 'profit', 'OUT'),
  category('utilities', 'Servicios', 'profit', 'OUT'),
  category('profit_withdrawal', 'Retiro de utilidad', 'profit', 'OUT'),
  category('other_payment', 'Otro pago', 'profit', 'OUT'),
  category('adjustment', 'Ajuste', null, null),
  category('capital_injection', 'Entrada de capital', 'inventory', 'IN'),
  category('profit_income', 'Entrada a utilidad', 'profit', 'IN'),
];

/** Creates the default funds and movement categories of a company, if they are missing. */
export async function ensureOperationalCashDefaults(company_id: number): Promise<void> {
  // Categories are stored in this order and never deleted, so all exist if the last one does.
  const last = DEFAULT_CASH_CATEGORIES.at(-1)?.code;
  if (await CashMovementCategory.count({ company_id, code: last })) return;
  const own = <Default>(defaults: Default[]) => defaults.map(row => ({ company_id, ...row }));
  // Funds go first: if this fails, no category exists yet and the next call tries both again. In
  // reverse order, stored categories would hide the missing funds.
  await CashFund.createMany(own(DEFAULT_FUNDS), { skipExisting: true });
  await CashMovementCategory.createMany(own(DEFAULT_CASH_CATEGORIES), { skipExisting: true });
}
