import { atLeast, atMost } from '../../lib/model/conditions.ts';
import { productsOf } from '../../model/catalog/product.ts';
import { StockMovement } from '../../model/catalog/stockMovement.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { readNumber } from '../../utils/input.ts';
import { PLACE, serializeMovementForApi } from './stockMovementService.ts';

const DAY = 86_400_000;
/** A hundred years: what lies further ahead has no date of the usual form. */
const MOST_DAYS = 36_500;
const MOST_LOTS = 2000;

/**
 * The entries whose goods expire within some days, the first to expire first. They show what came in; nobody
 * knows from which lot the goods went out.
 */
export async function listExpiringLots(companyId: number, query: Record<string, unknown>) {
  const days = clamp(readNumber(query.days) || 30, 0, MOST_DAYS);
  const limit = clamp(readNumber(query.limit) || 500, 1, MOST_LOTS);
  const today = formatBusinessDateTime().slice(0, 10);
  const lots = await StockMovement.findAll({
    where: {
      movement_type: 'IN',
      and: [
        { expiration_date: atLeast(query.includeExpired === 'false' ? today : '1900-01-01') },
        { expiration_date: atMost(new Date(Date.parse(today) + days * DAY).toISOString().slice(0, 10)) },
      ],
      'product.and': [productsOf(companyId)],
    },
    include: PLACE,
    order: { expiration_date: 'asc', created_at: 'desc', movement_id: 'desc' },
    limit,
  });
  return lots.map(lot => ({
    ...serializeMovementForApi(lot),
    ...getExpirationStatus(String(lot.expiration_date), today),
  }));
}

const clamp = (number: number, least: number, most: number) =>
  Math.trunc(Math.min(Math.max(number, least), most));

function getExpirationStatus(date: string, today: string) {
  const days = (Date.parse(date) - Date.parse(today)) / DAY;
  const status = days < 0 ? 'expired' : days <= 7 ? 'critical' : days <= 30 ? 'warning' : 'ok';
  return { status, days_until_expiration: days };
}
