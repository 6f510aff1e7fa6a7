import express, { type RequestHandler, Router } from 'express';
import { requireFewValues, requireUsualSizes } from '../lib/sizes.ts';
import { verifyToken } from '../services/access/tokenService.ts';
import { endSilence, holdArrivals } from './arrivals.ts';
import { tokenOf } from './authenticate.ts';

const checkSizes: RequestHandler = (request, _response, next) => {
  requireUsualSizes(request.body);
  next();
};

const readLarge = bodyReader('10mb');
const readSmall = bodyReader('100kb');

/** Reads JSON and forms. What a stranger sends must not keep the shop waiting, so only signed-in users send much. */
export const readBody: RequestHandler = (request, response, next) => {
  // Forms with files are read where they are expected.
  if (!request.is(['json', 'urlencoded'])) return next();
  try {
    const { company_id } = verifyToken(tokenOf(request) ?? '');
    response.on('close', holdArrivals(request, company_id));
  } catch (refusal) {
    endSilence(request);
    return readSmall(request, response, error => next(error?.type === 'entity.too.large' ? refusal : error));
  }
  readLarge(request, response, next);
};

function bodyReader(limit: string) {
  const readJson = express.json({ limit, verify: (_request, _response, json) => requireFewValues(json) });
  return Router().use(readJson, express.urlencoded({ limit, extended: true }), checkSizes);
}
