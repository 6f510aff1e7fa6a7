import { isUtf8 } from 'node:buffer';
import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import express, { type RequestHandler, type Response, Router } from 'express';
import { HttpError } from '../lib/errors.ts';
import { FairSemaphore, runAsCaller } from '../lib/fairSemaphore.ts';
import { requireJsonWithinLimits, requireWithinLimits } from '../lib/inputLimits.ts';
import { verifyToken } from '../services/access/tokenService.ts';
import { tokenOf } from './authenticate.ts';
import { reserveBodyMemory, shortenBodyTimeout } from './requestLimits.ts';

/** Bodies up to this size are checked at once, without a queue. Forms cannot be longer. */
const MAX_SHORT_BYTES = 20_000;

/** Checks long bodies one at a time, so that other requests are served in between. */
const checks = new FairSemaphore();

const checkSizes: RequestHandler = async (request, response, next) => {
  const check = () => {
    requireWithinLimits(request.body);
    // Called inside the queue, because the next middleware processes the whole body, too.
    next();
  };
  if (response.locals.isShort) return check();
  await checks.run(() => yieldToEventLoop().then(check), Number.POSITIVE_INFINITY);
};

const readLarge = bodyReader('10mb');
/** For clients that are not signed in, thousands of which could each send an incomplete body. A sign-in is short. */
const readSmall = bodyReader('10kb');

/** Matches a `Content-Type` with another charset than UTF-8, whose bytes the limits would misread. */
const OTHER_CHARSET = /charset\s*=(?!\s*"?utf-8"?\s*(;|$))/i;

const otherCharset = () => new HttpError(415, 'Only UTF-8 is read');

/** Parses JSON and URL-encoded forms. Only signed-in users can send large bodies, which cost time and memory. */
export const readBody: RequestHandler = (request, response, next) => {
  // Multipart forms are parsed by the routes that expect them.
  if (!request.is(['json', 'urlencoded'])) return next();
  // No client sends them, and a few bytes could decompress to all the memory of the server.
  if (request.get('content-encoding')) throw new HttpError(415, 'Compressed requests are not read');
  if (OTHER_CHARSET.test(request.get('content-type') ?? '')) throw otherCharset();
  let company_id: number | null;
  try {
    ({ company_id } = verifyToken(tokenOf(request) ?? ''));
    response.on('close', reserveBodyMemory(request, company_id));
  } catch (refusal) {
    shortenBodyTimeout(request);
    return readSmall(request, response, error => next(error?.type === 'entity.too.large' ? refusal : error));
  }
  runAsCaller(company_id, () => readLarge(request, response, next));
};

function bodyReader(limit: string) {
  const markShort = (response: unknown, { length }: Buffer) => {
    (response as Response).locals.isShort = length < MAX_SHORT_BYTES;
  };
  const readJson = express.json({
    limit,
    verify(_request, response, json) {
      // Other bytes are slow to decode, and their letters would be lost.
      if (!isUtf8(json)) throw otherCharset();
      requireJsonWithinLimits(json);
      markShort(response, json);
    },
  });
  const readForm = express.urlencoded({
    limit,
    extended: true,
    // Limits nested objects, which a name with many brackets would create.
    depth: 5,
    verify(_request, response, form) {
      // Parsing a long form would block the server, and no client sends one.
      if (form.length >= MAX_SHORT_BYTES) throw new HttpError(413, 'This form is too long');
      markShort(response, form);
    },
  });
  return Router().use(readJson, readForm, checkSizes);
}
