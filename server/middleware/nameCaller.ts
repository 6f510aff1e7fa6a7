import type { RequestHandler } from 'express';
import { remoteAddressOf } from '../controllers/remoteAddressOf.ts';
import { runAsCaller } from '../lib/fairSemaphore.ts';

/**
 * Names the caller of each request by its connection, until the company is known. Otherwise all clients that are not
 * signed in would count as one caller, and one of them could fill the queues for all.
 */
export const nameCaller: RequestHandler = (request, _response, next) =>
  runAsCaller(remoteAddressOf(request).connection, next);
