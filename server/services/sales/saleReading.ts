import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { atLeast, atMost, like } from '../../lib/model/conditions.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import {
  formatBusinessDateTimeForApi,
  normalizeBusinessDateEnd,
  normalizeBusinessDateTime,
} from '../../utils/businessTime.ts';
import { PAGINATION } from '../../utils/constants.ts';
import { readText } from '../../utils/input.ts';
import { doublePageInfo, type Page } from '../../utils/pagination.ts';

const PRODUCT = ['product_id', 'name', 'sku', 'unit', 'item_type', 'image'] as const;

/** Everything that a sale is served with, but for its payments. */
const joined = (...moreOfProduct: 'description'[]) =>
  ({
    company: { columns: ['company_id', 'name'] },
    location: { columns: ['location_id', 'name', 'address'] },
    terminal: { columns: ['terminal_id', 'terminal_name'] },
    client: { columns: ['client_id', 'name', 'contact_name', 'email', 'phone'] },
    cashier: { columns: ['user_id', 'username', 'full_name', 'email'] },
    paymentMethod: { columns: ['payment_method_id', 'name', 'type'] },
    saleItems: {
      order: { item_id: 'asc' },
      include: {
        product: { columns: [...PRODUCT, ...moreOfProduct] },
        presentation: {
          columns: ['presentation_id', 'name', 'equivalence_units', 'sale_price', 'is_default', 'is_active'],
        },
      },
    },
  }) as const;

const findSale = (saleId: number, companyId: number) =>
  PosSale.findOne({ where: { sale_id: saleId, company_id: companyId }, include: joined('description') });

type JoinedSale = NonNullable<Awaited<ReturnType<typeof findSale>>>;

/** One sale as served. */
export async function getSaleById(saleId: number, companyId: number) {
  const sale = await findSale(saleId, companyId);
  if (!sale) throw new HttpError(404, 'Error fetching POS sale: POS sale not found');
  const [served] = await serveSales([sale]);
  return served as ServedSale;
}

const EQUAL = ['location_id', 'terminal_id', 'client_id', 'cashier_id', 'payment_status', 'status'] as const;

/** A page of a company's sales as served, the newest first. The filters are those of a query. */
export async function listSales(companyId: number, wanted: Page, filters: Record<string, unknown>) {
  const page = { ...wanted, limit: Math.min(wanted.limit, PAGINATION.MAX_LIMIT) };
  const given = (name: string) => readText(filters[name]) || undefined;
  const from = given('from_date');
  const to = given('to_date');
  const search = given('search');
  const { rows, count } = await PosSale.findPage({
    where: {
      company_id: companyId,
      ...Object.fromEntries(EQUAL.map(name => [name, given(name)])),
      invoice_number: search && like(`%${search}%`),
      and: [
        { sale_date: from && atLeast(normalizeBusinessDateTime(from)) },
        { sale_date: to && atMost(normalizeBusinessDateEnd(to)) },
      ],
    },
    include: joined(),
    order: { sale_id: 'desc' },
    limit: page.limit,
    offset: (page.page - 1) * page.limit,
  });
  return { data: await serveSales(rows), pagination: doublePageInfo(page, count) };
}

type ServedSale = Awaited<ReturnType<typeof serveSales>>[number];

async function serveSales(sales: JoinedSale[]) {
  const payments = await fetchPaymentsForSaleIds(sales.map(sale => sale.sale_id));
  return sales.map(sale => ({
    ...sale,
    sale_date: formatBusinessDateTimeForApi(sale.sale_date),
    saleItems: sale.saleItems.map(line => ({ ...line, presentation: presentationOf(line) })),
    payments: payments.get(sale.sale_id) ?? impliedPayments(sale),
  }));
}

/** The presentation as it was sold, with what it is today where the line does not say. */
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
  };
}

/** Early sales have no payment of their own: they were paid whole by the method that they name. */
function impliedPayments(sale: JoinedSale): ServedPayment[] {
  if (!sale.payment_method_id) return [];
  const date = formatBusinessDateTimeForApi(sale.sale_date);
  return [
    {
      sale_payment_id: null,
      sale_id: sale.sale_id,
      payment_method_id: sale.payment_method_id,
      amount: sale.total_amount,
      reference: null,
      notes: null,
      received_at: date,
      created_at: date,
      updated_at: null,
      paymentMethod: sale.paymentMethod,
    },
  ];
}

interface Payment {
  sale_payment_id: number | null;
  sale_id: number;
  payment_method_id: number;
  amount: number;
  notes: string | null;
  received_at: string;
  created_at: string;
  updated_at: string | null;
}

interface ServedPayment extends Payment {
  reference?: null;
  /** Its name is gone when somebody has deleted the method. */
  paymentMethod: { payment_method_id: number; name: string | null; type: string | null } | null;
}

/** The payments of each sale that has some, in the order in which they came. */
async function fetchPaymentsForSaleIds(saleIds: readonly number[]) {
  const rows = await db.select<Payment & { name: string | null; type: string | null }>(
    `SELECT payments.sale_payment_id, payments.sale_id, payments.payment_method_id, payments.amount, payments.notes,
       payments.received_at, payments.created_at, payments.updated_at, methods.name, methods.type
     FROM pos_sale_payments AS payments
     LEFT JOIN payment_methods AS methods ON methods.payment_method_id = payments.payment_method_id
     WHERE payments.sale_id IN (:saleIds) ORDER BY payments.sale_payment_id`,
    { saleIds },
  );
  const served = rows.map(
    ({ name, type, ...payment }): ServedPayment => ({
      ...payment,
      received_at: formatBusinessDateTimeForApi(payment.received_at),
      created_at: formatBusinessDateTimeForApi(payment.created_at),
      updated_at: formatBusinessDateTimeForApi(payment.updated_at) ?? null,
      paymentMethod: { payment_method_id: payment.payment_method_id, name, type },
    }),
  );
  return Map.groupBy(served, payment => payment.sale_id);
}
