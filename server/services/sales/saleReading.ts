import { HttpError } from '../../lib/errors.ts';
import { atLeast, atMost } from '../../lib/model/conditions.ts';
import { SalePayment } from '../../model/cash/salePayment.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import {
  formatBusinessDateTimeForApi,
  normalizeBusinessDateEnd,
  normalizeBusinessDateTime,
} from '../../utils/businessTime.ts';
import { readKey, readText, trimmedText } from '../../utils/input.ts';
import { withOlderNames } from '../../utils/pagination.ts';
import { UNIT_SUMMARY } from '../catalog/measurementUnitService.ts';
import { findListPage } from '../listPage.ts';
import { findTerminalNames } from '../terminals/terminalNames.ts';
import { findReceivedPayments } from './receivedPayments.ts';
import { findReplacements } from './replacedSales.ts';

const PRODUCT = ['product_id', 'name', 'sku', 'unit', 'item_type', 'image'] as const;

const PRESENTATION = [
  'presentation_id',
  'name',
  'equivalence_units',
  'sale_price',
  'is_default',
  'is_active',
  'allows_decimal_quantity',
] as const;

/** Include clause for all related records that the API serves with a sale, except its payments. */
const saleInclude = (...moreOfProduct: 'description'[]) =>
  ({
    company: { columns: ['company_id', 'name'] },
    location: { columns: ['location_id', 'name', 'address'] },
    terminal: { columns: ['terminal_id', 'terminal_name', 'deleted_at'] },
    client: { columns: ['client_id', 'name', 'contact_name', 'email', 'phone', 'deleted_at', 'created_at'] },
    cashier: { columns: ['user_id', 'username', 'full_name', 'email'] },
    paymentMethod: { columns: ['payment_method_id', 'name', 'type'] },
    saleItems: {
      order: { item_id: 'asc' },
      include: {
        product: { columns: [...PRODUCT, ...moreOfProduct], include: { inventoryUnit: UNIT_SUMMARY } },
        presentation: { columns: PRESENTATION, include: { presentationUnit: UNIT_SUMMARY } },
        presentationUnit: UNIT_SUMMARY,
      },
    },
  }) as const;

const findSale = (saleId: number, companyId: number) =>
  PosSale.findOne({
    where: { sale_id: saleId, company_id: companyId },
    include: saleInclude('description'),
  });

type JoinedSale = NonNullable<Awaited<ReturnType<typeof findSale>>>;

/** Maximum number of lines, and of payments, for a sale that is read on the main thread. */
const MAX_SHORT_SALE_ROWS = 100;

/**
 * True if a sale is short enough for the main thread, as nearly all are. Longer ones would delay other requests there.
 */
export async function isShortSale(sale_id: number): Promise<boolean> {
  const counts = await Promise.all([PosSaleItem.count({ sale_id }), SalePayment.count({ sale_id })]);
  return counts.every(count => count <= MAX_SHORT_SALE_ROWS);
}

/** A sale as the API serves it. */
export async function getSaleById(saleId: number, companyId: number) {
  const sale = await findSale(saleId, companyId);
  // `sale: null` distinguishes this response from the 404 of a proxy, for terminals that have the sale open.
  if (!sale) throw new HttpError(404, 'Error fetching POS sale: POS sale not found', { sale: null });
  const [served] = await serveSales([sale]);
  return served as ServedSale;
}

/** Finds the key of a sale by its key or invoice number. */
export async function findSaleId(name: unknown, company_id: number): Promise<number> {
  const text = trimmedText(name);
  // "0010" is the end of an invoice number, not the key 10.
  const sale_id = text.startsWith('0') ? undefined : readKey(text);
  const named = sale_id ? { sale_id } : { invoice_number: text.toUpperCase() };
  const sale = await PosSale.findOne({ where: { company_id, ...named }, columns: ['sale_id'] });
  if (sale) return sale.sale_id;
  throw new HttpError(404, 'Ninguna venta tiene este número.', { field: 'sale' });
}

const EQUALITY_FILTERS = [
  'location_id',
  'terminal_id',
  'client_id',
  'cashier_id',
  'payment_status',
  'status',
] as const;

/** A page of a company's sales as the API serves them, the newest first. The filters are those of the query. */
export async function listSales(company_id: number, { page, limit, ...filters }: Record<string, unknown>) {
  const given = (name: string) => readText(filters[name]) || undefined;
  const from = given('from_date');
  const to = given('to_date');
  const { data, pagination } = await findListPage(
    PosSale,
    { page, limit, search: given('search') },
    {
      filters: Object.fromEntries(EQUALITY_FILTERS.map(name => [name, given(name)])),
      searched: ['invoice_number'],
      where: {
        company_id,
        and: [
          { sale_date: from && atLeast(normalizeBusinessDateTime(from)) },
          { sale_date: to && atMost(normalizeBusinessDateEnd(to)) },
        ],
      },
      include: saleInclude(),
    },
  );
  return { data: await serveSales(data), pagination: withOlderNames(pagination) };
}

type ServedSale = Awaited<ReturnType<typeof serveSales>>[number];

async function serveSales(sales: JoinedSale[]) {
  const payments = await fetchPaymentsOfSales(sales);
  const replacementsOf = await findReplacements(sales);
  return sales.map(sale => ({
    ...sale,
    // Only the responses of the register contain these two.
    account_id: undefined,
    register_session_id: undefined,
    original_sale_id: undefined,
    /** For a cancelled sale, the newest valid one by which it was replaced. */
    replaced_by: replacementsOf(sale).at(-1) ?? null,
    sale_date: formatBusinessDateTimeForApi(sale.sale_date),
    /**
     * True if the terminal was deleted: the sale can no longer be changed there. Likewise for the client, to whom the
     * same cannot be sold again.
     */
    is_terminal_gone: sale.terminal_id !== null && sale.terminal?.deleted_at !== null,
    is_client_gone: sale.client_id !== null && sale.client?.deleted_at !== null,
    saleItems: sale.saleItems.map(line => ({
      ...line,
      presentation: presentationOf(line),
      presentationUnit: undefined,
    })),
    payments: payments.get(sale.sale_id) ?? [],
  }));
}

/** Presentation at the time of the sale. Values that the line did not store are those of today. */
function presentationOf(line: JoinedSale['saleItems'][number]) {
  const { presentation_id, presentation: current } = line;
  if (!presentation_id) return null;
  return {
    presentation_id,
    name: line.presentation_name ?? current?.name ?? `Presentación #${presentation_id}`,
    equivalence_units: line.presentation_equivalence_units ?? current?.equivalence_units ?? 1,
    sale_price: line.presentation_sale_price ?? current?.sale_price ?? line.unit_price,
    is_default: current?.is_default ?? false,
    is_active: current?.is_active ?? true,
    // Unit of the presentation.
    presentationUnit: line.presentationUnit ?? current?.presentationUnit ?? undefined,
    allows_decimal_quantity: current?.allows_decimal_quantity ?? undefined,
  };
}

/** Payments of a company's sales, by sale, in the order in which they were stored. */
async function fetchPaymentsOfSales(sales: readonly Pick<JoinedSale, 'sale_id' | 'company_id'>[]) {
  const received = await findReceivedPayments(sales.map(({ sale_id }) => sale_id));
  const terminals = await findTerminalNames(
    sales[0]?.company_id ?? 0,
    received.map(({ terminal_id }) => terminal_id),
  );
  const served = received.map(payment => {
    const { sale_payment_id, sale_id, payment_method_id, amount, notes, name, type, updated_at } = payment;
    const { terminal_id } = payment;
    return {
      sale_payment_id,
      sale_id,
      payment_method_id,
      amount,
      notes,
      received_at: formatBusinessDateTimeForApi(payment.received_at),
      created_at: formatBusinessDateTimeForApi(payment.created_at),
      updated_at: formatBusinessDateTimeForApi(updated_at),
      paymentMethod: { payment_method_id, name: name ?? `Método #${payment_method_id}`, type },
      /** Terminal whose register holds the money, and returns it if the sale is cancelled. */
      terminal:
        terminal_id === null ? null : { terminal_id, terminal_name: terminals.get(terminal_id) ?? '' },
      /** A closed register has counted the payment, so its amount and method cannot change. */
      ...(payment.is_counted && { is_counted: true }),
      /** The cash cycle that counts the payment has ended, so the open one does not subtract a refund. */
      ...(payment.is_cycle_over && { is_cycle_over: true }),
    };
  });
  return Map.groupBy(served, payment => payment.sale_id);
}
