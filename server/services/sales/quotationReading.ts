/*
 * Loads quotations with their client, creator and lines, singly or in pages. A single quotation
 * also gets values that are calculated on reading: marks for deleted records, and a version that
 * updates and conversions compare with the current one before they change anything. Pages contain
 * the rows without these additions.
 */
import { containing } from '../../lib/model/conditions.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Quotation } from '../../model/sales/quotation.ts';
import { readKey } from '../../utils/input.ts';
import { pageInfo, readPage, rowRangeOf } from '../../utils/pagination.ts';
import { requireFound } from '../companyRecords.ts';
import { readStatus } from './quotationForm.ts';

/**
 * The gone marks depend on both `deleted_at` columns: if one were not loaded, it would be
 * undefined, which differs from null and would count as deleted. The lines must keep the order by
 * key that `findLines` also uses, because the version joins their keys in sequence.
 */
const RELATED = {
  client: { columns: ['client_id', 'name', 'contact_name', 'email', 'phone', 'deleted_at'] },
  createdBy: { columns: ['user_id', 'username', 'full_name'] },
  items: {
    order: { quotation_item_id: 'asc' },
    include: {
      product: {
        columns: [
          'product_id',
          'name',
          'sku',
          'unit',
          'item_type',
          'cost_price',
          'selling_price',
          'deleted_at',
        ],
      },
      presentation: { columns: ['presentation_id', 'name', 'equivalence_units', 'sale_price'] },
    },
  },
} as const;

export const QUOTATION_NOT_FOUND = 'Cotización no encontrada';

const findQuotation = (where: { quotation_id: number; company_id: number }) =>
  Quotation.findOne({ where, include: RELATED });

export async function getQuotation(id: unknown, companyId: number) {
  // An unreadable id becomes key 0, so the query still has a condition on the key.
  const where = { quotation_id: readKey(id) ?? 0, company_id: companyId };
  const quotation = requireFound(await findQuotation(where), QUOTATION_NOT_FOUND);
  const items = quotation.items.map(item => Object.assign(item, { is_gone: isGone(item) }));
  const { client_id, client } = quotation;
  // A quotation without a client is not marked. If there is a key but no client was loaded,
  // `client?.deleted_at` is undefined, which also counts as gone.
  const is_client_gone = client_id !== null && client?.deleted_at !== null;
  return Object.assign(quotation, { items, is_client_gone, version: versionOf(quotation, items) });
}

/** Changes with the client, the total and the lines of a quotation: each update gives its lines new keys. */
export const versionOf = (
  { client_id, total_amount }: Pick<RecordOf<typeof Quotation>, 'client_id' | 'total_amount'>,
  items: readonly { quotation_item_id: number }[],
) => [client_id, total_amount, ...items.map(item => item.quotation_item_id)].join();

/**
 * Derived from the query, so that `isGone` can use only what `RELATED` loads.
 */
type Item = NonNullable<Awaited<ReturnType<typeof findQuotation>>>['items'][number];

/** True if the product or presentation was deleted since, so that the line can be neither sold nor offered again. */
const isGone = ({ product, presentation_id, presentation }: Item) =>
  !product || product.deleted_at !== null || (presentation_id !== null && !presentation);

/** A page of a company's quotations, the newest first. */
export async function listQuotations(companyId: number, query: Record<string, unknown>) {
  const page = readPage(query);
  const { search, status } = query;
  const text = containing(search);
  // An empty status or 'all' sets no filter, but an unknown word lists the drafts, because
  // `readStatus` falls back to them. The search covers the number and the notes, not the client.
  // Newest means the highest key, whatever the issue date.
  const { rows, count } = await Quotation.findPage({
    where: {
      company_id: companyId,
      status: status && status !== 'all' ? readStatus(status) : undefined,
      or: search ? [{ quotation_number: text }, { notes: text }] : undefined,
    },
    include: RELATED,
    order: { quotation_id: 'desc' },
    ...rowRangeOf(page),
  });
  const pagination = pageInfo(page, count);
  // An empty result still reports one page.
  return { data: rows, pagination: { ...pagination, totalPages: Math.max(pagination.totalPages, 1) } };
}
