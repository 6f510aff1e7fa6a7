import express, { type RequestHandler, Router } from 'express';
import { verifyToken } from '../services/access/tokenService.ts';
import { tokenOf } from './authenticate.ts';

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
  return Router().use(express.json({ limit }), express.urlencoded({ limit, extended: true }));
}
