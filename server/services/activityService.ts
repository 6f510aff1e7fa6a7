import { db } from '../lib/database.ts';
import { containing } from '../lib/model/conditions.ts';
import { User } from '../model/access/user.ts';
import { Log } from '../model/log.ts';
import { readKey } from '../utils/input.ts';
import { leadingInteger, type Page, rowRangeOf } from '../utils/pagination.ts';

export type ActivityAction = 'create' | 'update' | 'delete' | 'view';

/** Subjects of activities. The client has a translation for each. */
export type ActivitySubject =
  | 'user'
  | 'company'
  | 'product'
  | 'category'
  | 'client'
  | 'supplier'
  | 'location'
  | 'payment_method'
  | 'pos_terminal'
  | 'pos_sale'
  | 'file'
  | 'forecast'
  | 'forecast_product'
  | 'price_optimization'
  | 'price_optimization_product'
  | 'cross_sell'
  | 'cross_sell_product'
  | 'product_performance'
  | 'slow_moving'
  | 'stockout_impact'
  | 'dashboard'
  | 'dashboard_activities'
  | 'dashboard_distribution'
  | 'dashboard_supplier'
  | 'report_critical_stock'
  | 'report_stock_summary'
  | 'report_zero_quantity'
  | 'report_supplier_supply'
  | 'report_product_purchase'
  | 'report_selling'
  | 'report_purchase';

/** Entry of the activity log: an action of a signed-in user. */
interface ActivityEntry {
  userId?: number | null | undefined;
  /** Defaults to the company of the user. */
  companyId?: number | undefined;
  action?: string | undefined;
  entityType?: string | undefined;
  entityId?: unknown;
  /** A sentence, or the relevant fields. Never a credential. */
  description?: unknown;
}

/** Stores an entry of the activity log, in the company of the user who acted. */
export async function writeLog(entry: ActivityEntry) {
  const { userId, companyId, action, entityType, entityId, description } = entry;
  const user = companyId
    ? { company_id: companyId }
    : await User.findByKey(userId, { columns: ['company_id'] });
  return Log.create({
    user_id: userId,
    company_id: user?.company_id,
    action: action?.trim(),
    entity_type: entityType?.trim(),
    entity_id: entityId as number | undefined,
    description: descriptionTextOf(description),
  });
}

function descriptionTextOf(description: unknown): string | null {
  if (description === undefined || description === null) return null;
  return typeof description === 'string' ? description : JSON.stringify(description);
}

type Details = Pick<ActivityEntry, 'userId' | 'companyId' | 'description'>;

/** Writes the entry after the commit. Errors are only logged, because the activity itself has succeeded. */
const track = (entry: ActivityEntry) =>
  db.afterCommit(() => writeLog(entry).catch(error => console.error('Activity log error:', error)));

const trackAs =
  (action: ActivityAction) =>
  (entityType: ActivitySubject, entityId: unknown, details: Details = {}) =>
    track({ ...details, action, entityType, entityId });

/** Records activities of the signed-in user. Call it after the work has succeeded, before the response. */
export const ActivityTrack = {
  created: trackAs('create'),
  updated: trackAs('update'),
  deleted: trackAs('delete'),
  viewed: trackAs('view'),
};

const WITH_USER = { user: { columns: ['user_id', 'username', 'email', 'full_name'] } } as const;

interface ActivityFilters extends Page {
  search: string | undefined;
  /** Actions and entity types whose translations in the client match the search. */
  codes?: string[] | undefined;
  action: string | undefined;
  entityType: string | undefined;
  userId: string | undefined;
}

/** A page of a company's activities, newest first. */
export async function findActivities(
  companyId: number,
  { page, limit, search, codes = [], ...filters }: ActivityFilters,
) {
  const pattern = containing(search);
  // One search among the few users is faster than one for each of a million activities.
  const users = search
    ? await User.findAll({ where: { company_id: companyId, full_name: pattern }, columns: ['user_id'] })
    : [];
  return Log.findPage({
    where: {
      company_id: companyId,
      action: filters.action,
      entity_type: filters.entityType,
      user_id: leadingInteger(filters.userId),
      ...(search && {
        or: [
          { action: pattern },
          { entity_type: pattern },
          { description: pattern },
          { user_id: users.map(({ user_id }) => user_id) },
          { action: codes },
          { entity_type: codes },
        ],
      }),
    },
    include: WITH_USER,
    order: { created_at: 'desc', log_id: 'desc' },
    ...rowRangeOf({ page, limit }),
  });
}

export function findActivity(companyId: number, id: unknown) {
  return Log.findOne({ where: { company_id: companyId, log_id: readKey(id) ?? 0 }, include: WITH_USER });
}

/** Distinct values of a column in a company's activities, for the filters of the list. */
export async function findUsedValues(companyId: number, column: 'action' | 'entity_type'): Promise<string[]> {
  const rows = await db.select<{ value: string }>(
    `SELECT DISTINCT ${column} AS value FROM logs
     WHERE company_id = :companyId AND ${column} IS NOT NULL ORDER BY value`,
    { companyId },
  );
  return rows.map(({ value }) => value);
}
