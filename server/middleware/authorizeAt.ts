import type { Request, RequestHandler } from 'express';
import { db } from '../lib/database.ts';
import type { AnyModel } from '../lib/model/model.ts';
import { Location } from '../model/catalog/location.ts';
import { findCompanyRecord } from '../services/companyRecords.ts';
import { type NamedPlace, placeOfSale, requireRightAt } from '../services/terminals/placeRights.ts';
import type { TerminalAction } from '../services/terminals/terminalActions.ts';
import { readKey } from '../utils/input.ts';
import { isReadRequest } from './readPriority.ts';

declare module 'express-serve-static-core' {
  interface Request {
    /** Checks the permission that `authorizeAt` sets. The handler calls it in its transaction. */
    requireRight?: () => Promise<void>;
  }
}

export type FindPlace = (request: Request) => NamedPlace | undefined | Promise<NamedPlace | undefined>;

/**
 * Sets the permission check for a handler that works at a location or terminal: the user needs access to it and, if
 * given, the right to an action there. Only `handler` and `preparedHandler` run the check. Skipped for requests without
 * a place or with a missing record, which the handler refuses.
 */
export function authorizeAt(findPlace: FindPlace, action?: TerminalAction): RequestHandler {
  return function atPlace(request, _response, next) {
    request.requireRight = async () => {
      const place = request.user.company_id ? await findPlace(request) : undefined;
      if (place) await requireRightAt(place, action, request.user);
    };
    next();
  };
}

const inputOf = (request: Request) => (isReadRequest(request) ? request.query : request.body);

/** Takes the terminal from the query or body. */
export const namedTerminal: FindPlace = request => ({
  kind: 'terminal',
  terminal_id: inputOf(request).terminal_id,
});

/** Like `namedTerminal`, but an invalid key counts as missing, so that the handler refuses it as invalid input. */
export const requiredTerminal: FindPlace = request => ({
  kind: 'terminal',
  terminal_id: readKey(inputOf(request).terminal_id),
});

/** Takes the place of a new sale from the body. The terminal is optional. */
export const namedPlace: FindPlace = ({ body: { location_id = null, terminal_id = null } }) =>
  location_id || terminal_id ? placeOfSale({ location_id, terminal_id }) : undefined;

/** Takes the location from the body, for changes of its stock. */
export const namedLocation: FindPlace = async ({ body: { location_id }, user }) =>
  (await findCompanyRecord(Location, location_id, user.company_id)) && { kind: 'location', location_id };

/** Finds the record of the URL. Locks it in a transaction, so that it cannot move to another place before the end. */
const findByUrl = (model: AnyModel, { user }: Request, id: unknown) =>
  findCompanyRecord(model, id, user.company_id, { lock: db.isInTransaction });

/** Takes the place from the record of the URL: a sale, or a record with the same columns. */
export const placeOf =
  (model: AnyModel, readId: (id: unknown) => unknown = id => id): FindPlace =>
  async request => {
    const record = await findByUrl(model, request, readId(request.params.id));
    return record && placeOfSale(record);
  };

/** Takes the terminal from the record of the URL, for records that belong to a terminal and no location. */
export const terminalOf =
  (model: AnyModel): FindPlace =>
  async request => {
    const record = await findByUrl(model, request, request.params.id);
    return record && { kind: 'terminal', terminal_id: record.terminal_id };
  };
