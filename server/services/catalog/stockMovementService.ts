import { HttpError, ModelValidationError } from '../../lib/errors.ts';
import { StockMovement } from '../../model/catalog/stockMovement.ts';
import { formatBusinessDateTime, formatBusinessDateTimeForApi } from '../../utils/businessTime.ts';
import { readKey } from '../../utils/input.ts';
import { legacyPageInfo, readPage } from '../../utils/pagination.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { readMovement } from './movementForm.ts';
import { findMovementPage, type MovementFilters } from './movementPages.ts';
import { addStock, findStock, requirePlace, type StockPlace, takeStock } from './stockService.ts';

/** What a movement shows of its product and location. */
export const PLACE = {
  product: { columns: ['product_id', 'name', 'sku'] },
  location: { columns: ['location_id', 'name'] },
} as const;

interface Served {
  reference_type: string | null;
  created_at: string;
}

/** Early sales called their exits "ORDER_SELL". */
export const serializeMovementForApi = <Movement extends Served>(movement: Movement) => ({
  ...movement,
  reference_type: movement.reference_type === 'ORDER_SELL' ? 'POS_SALE' : movement.reference_type,
  created_at: formatBusinessDateTimeForApi(movement.created_at),
});

/** A page of a company's movements, the newest first. */
export async function listMovements(companyId: number, query: Record<string, unknown>) {
  const page = readPage(query);
  const { keys, total } = await findMovementPage(companyId, readFilters(query), page);
  const movements = await StockMovement.findByKeys(keys, { include: PLACE });
  return { data: movements.map(serializeMovementForApi), pagination: legacyPageInfo(page, total) };
}

const readId = (value: unknown) => readKey(value) ?? 0;
const FILTERS = { product_id: readId, location_id: readId, movement_type: String, reference_type: String };

/** The filters that the query does not leave empty. */
function readFilters(query: Record<string, unknown>): MovementFilters {
  const given = Object.entries(FILTERS).filter(([name]) => query[name]);
  return Object.fromEntries(given.map(([name, read]) => [name, read(query[name])]));
}

/** Stores a movement that somebody writes down by hand, together with what it does to the stock. */
export async function createMovement(form: Record<string, unknown>, user: RequestUser) {
  const movement = readMovement(form);
  return storeMovement(form, movement, user).catch(reportAs('Error creating stock movement'));
}

async function storeMovement(
  form: Record<string, unknown>,
  movement: ReturnType<typeof readMovement>,
  { user_id, company_id }: RequestUser,
) {
  if (!company_id) throw new HttpError(400, 'Company ID is required');
  const place = await requirePlace(form, company_id);
  const { movement_id } = await StockMovement.create({
    ...place,
    ...movement,
    created_by: user_id,
    created_at: formatBusinessDateTime(),
  });
  await moveStock(place, movement);
  const stored = await StockMovement.findByKey(movement_id, { include: PLACE });
  return stored && serializeMovementForApi(stored);
}

async function moveStock(place: StockPlace, movement: { quantity: number; movement_type: string }) {
  const { quantity, movement_type } = movement;
  if (movement_type === 'IN') return addStock(place, quantity);
  if (await takeStock(place, quantity)) return;
  const available = await findStock(place);
  const reason =
    available === undefined
      ? 'Cannot perform OUT movement: No inventory record exists for this product at this location'
      : `Quantity is not available. Available quantity: ${available}`;
  throw new HttpError(400, reason);
}

/** What lies at a place, reserved or not. */
export async function getInventoryQuantity(
  place: { product_id?: unknown; location_id?: unknown },
  companyId: number,
): Promise<number> {
  const ownPlace = await requirePlace(place, companyId).catch(reportAs('Error fetching inventory'));
  return (await findStock(ownPlace)) ?? 0;
}

/** Puts what was tried in front of why it was refused. */
function reportAs(failure: string) {
  return (error: unknown): never => {
    if (error instanceof HttpError) throw new HttpError(error.status, `${failure}: ${error.message}`);
    if (error instanceof ModelValidationError) throw new HttpError(400, `${failure}: ${error.message}`);
    throw error;
  };
}
