import { setImmediate as othersTurn } from 'node:timers/promises';
import express, { type RequestHandler, type Response, Router } from 'express';
import { HttpError } from '../lib/errors.ts';
import { FairSemaphore, inNameOf } from '../lib/fairSemaphore.ts';
import { requireFewValues, requireUsualSizes } from '../lib/sizes.ts';
import { verifyToken } from '../services/access/tokenService.ts';
import { endSilence, holdArrivals } from './arrivals.ts';
import { tokenOf } from './authenticate.ts';

/** To look at a body of so many bytes takes no time that anybody would notice. */
const SHORT = 20_000;

/** However many long ones come at once, others get their turn between two of them. */
const looking = new FairSemaphore();

const checkSizes: RequestHandler = async (request, response, next) => {
  const look = () => {
    requireUsualSizes(request.body);
    // The next steps look at all of it, too.
    next();
  };
  if (response.locals.isShort) return look();
  await looking.run(() => othersTurn().then(look), Number.POSITIVE_INFINITY);
};

const readLarge = bodyReader('10mb');
/** Thousands of strangers may each leave half a body. A sign-in has a few hundred bytes, a registration some thousand. */
const readSmall = bodyReader('10kb');

/** Reads JSON and forms. What a stranger sends must not keep the shop waiting, so only signed-in users send much. */
export const readBody: RequestHandler = (request, response, next) => {
  // Forms with files are read where they are expected.
  if (!request.is(['json', 'urlencoded'])) return next();
  // Nobody here sends them, and a few bytes unfold to as much memory as the server has.
  if (request.get('content-encoding')) throw new HttpError(415, 'Compressed requests are not read');
  let company_id: number | null;
  try {
    ({ company_id } = verifyToken(tokenOf(request) ?? ''));
    response.on('close', holdArrivals(request, company_id));
  } catch (refusal) {
    endSilence(request);
    return readSmall(request, response, error => next(error?.type === 'entity.too.large' ? refusal : error));
  }
  inNameOf(company_id, () => readLarge(request, response, next));
};

function bodyReader(limit: string) {
  const note = (response: unknown, { length }: Buffer) => {
    (response as Response).locals.isShort = length < SHORT;
  };
  const readJson = express.json({
    limit,
    verify(_request, response, json) {
      requireFewValues(json);
      note(response, json);
    },
  });
  const readForm = express.urlencoded({
    limit,
    extended: true,
    // Each of a thousand names could hold as many records as it has brackets.
    depth: 5,
    verify: (_request, response, form) => note(response, form),
  });
  return Router().use(readJson, readForm, checkSizes);
}
