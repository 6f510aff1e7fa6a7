import type { Request, RequestHandler } from 'express';
import { db } from '../lib/database.ts';
import type { AnyModel } from '../lib/model/model.ts';
import { Location } from '../model/catalog/location.ts';
import { findOwn } from '../services/ownRecords.ts';
import { type NamedPlace, placeOfSale, requireRightAt } from '../services/terminals/rightAt.ts';
import type { TerminalAction } from '../services/terminals/terminalActions.ts';
import { readKey } from '../utils/input.ts';
import { isReading } from './aside.ts';

declare module 'express-serve-static-core' {
  interface Request {
    /** Refuses whoever may not do at the place what the route says. The handler asks in its transaction. */
    requireRight?: () => Promise<void>;
  }
}

export type FindPlace = (request: Request) => NamedPlace | undefined | Promise<NamedPlace | undefined>;

/**
 * Before a handler that works at a place: names the place, and what somebody needs there besides reaching it. Nothing is
 * asked when the request names no place, or a record that is missing, for the handler refuses these.
 */
export function at(findPlace: FindPlace, action?: TerminalAction): RequestHandler {
  return function atPlace(request, _response, next) {
    request.requireRight = async () => {
      const place = request.user.company_id ? await findPlace(request) : undefined;
      if (place) await requireRightAt(place, action, request.user);
    };
    next();
  };
}

const formOf = (request: Request) => (isReading(request) ? request.query : request.body);

/** The terminal that a request names. */
export const namedTerminal: FindPlace = request => ({
  kind: 'terminal',
  terminal_id: formOf(request).terminal_id,
});

/** The same where one has to be named: what names none is a faulty form, and no matter of rights. */
export const requiredTerminal: FindPlace = request => ({
  kind: 'terminal',
  terminal_id: readKey(formOf(request).terminal_id),
});

/** Where a request wants to sell. It may leave the terminal out. */
export const namedPlace: FindPlace = ({ body: { location_id = null, terminal_id = null } }) =>
  location_id || terminal_id ? placeOfSale({ location_id, terminal_id }) : undefined;

/** The location whose goods a request is about. */
export const namedLocation: FindPlace = async ({ body: { location_id }, user }) =>
  (await findOwn(Location, location_id, user.company_id)) && { kind: 'location', location_id };

/** The record that the address names. In a transaction it is locked, so that it stays where it is until the end. */
const findNamed = (model: AnyModel, { user }: Request, id: unknown) =>
  findOwn(model, id, user.company_id, { lock: db.isInTransaction });

/** The place of the sale that the address names, or of what is like one. */
export const placeOf =
  (model: AnyModel, readId: (id: unknown) => unknown = id => id): FindPlace =>
  async request => {
    const record = await findNamed(model, request, readId(request.params.id));
    return record && placeOfSale(record);
  };

/** The same for what belongs to a terminal alone, wherever that stands. */
export const terminalOf =
  (model: AnyModel): FindPlace =>
  async request => {
    const record = await findNamed(model, request, request.params.id);
    return record && { kind: 'terminal', terminal_id: record.terminal_id };
  };
