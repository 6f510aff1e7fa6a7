import express, { type RequestHandler, Router } from 'express';
import { requireFewValues, requireShortLists } from '../lib/shortLists.ts';
import { verifyToken } from '../services/access/tokenService.ts';
import { tokenOf } from './authenticate.ts';

const checkLists: RequestHandler = (request, _response, next) => {
  requireShortLists(request.body);
  next();
};

const readLarge = bodyReader('10mb');
const readSmall = bodyReader('100kb');

/** Reads JSON and forms. What a stranger sends must not keep the shop waiting, so only signed-in users send much. */
export const readBody: RequestHandler = (request, response, next) => {
  try {
    verifyToken(tokenOf(request) ?? '');
  } catch (refusal) {
    return readSmall(request, response, error => next(error?.type === 'entity.too.large' ? refusal : error));
  }
  readLarge(request, response, next);
};

function bodyReader(limit: string) {
  const readJson = express.json({ limit, verify: (_request, _response, json) => requireFewValues(json) });
  return Router().use(readJson, express.urlencoded({ limit, extended: true }), checkLists);
}
