import type { RequestHandler } from 'express';
import { logger } from '../utils/logger.ts';

/** Takes the blanks off both ends of the texts that come in. Forms with files are read later, untrimmed. */
export const trimRequestData: RequestHandler = (request, _response, next) => {
  const { method, originalUrl: url, ip, body = {} } = request;
  try {
    request.body = trimmed(body);
    // Express reads the query again at each use, and sets the parameters of the path anew for each route.
    Object.defineProperty(request, 'query', { value: trimmed(request.query) });
    let params: unknown = request.params;
    Object.defineProperty(request, 'params', {
      get: () => params,
      set: given => {
        params = trimmed(given);
      },
    });

    const trimmedFields = countUntrimmed(body);
    const userAgent = request.get('User-Agent');
    if (trimmedFields) logger.info('Request data trimmed', { method, url, trimmedFields, ip, userAgent });
  } catch (error) {
    logger.error('Error in trim middleware', { error: (error as Error).message, method, url, ip });
  }
  next();
};

function trimmed(value: unknown): unknown {
  if (typeof value === 'string') return value.trim();
  if (Array.isArray(value)) return value.map(trimmed);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name.trim(), trimmed(member)]));
}

/** The texts with blanks around them, but for those whose name has some too. */
function countUntrimmed(value: unknown): number {
  if (typeof value === 'string') return value === value.trim() ? 0 : 1;
  if (typeof value !== 'object' || value === null) return 0;
  return Object.entries(value)
    .filter(([name]) => name === name.trim())
    .reduce((sum, [, member]) => sum + countUntrimmed(member), 0);
}
