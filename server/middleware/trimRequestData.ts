import type { RequestHandler } from 'express';
import { logger } from '../utils/logger.ts';

/** Takes the blanks off both ends of the texts that come in. Forms with files are read later, untrimmed. */
export const trimRequestData: RequestHandler = (request, _response, next) => {
  const { method, originalUrl: url, ip, body = {} } = request;
  try {
    let trimmedFields = 0;
    request.body = trimmed(body, () => {
      trimmedFields += 1;
    });
    // Express reads the query again at each use, and sets the parameters of the path anew for each route.
    Object.defineProperty(request, 'query', { value: trimmed(request.query) });
    let params: unknown = request.params;
    Object.defineProperty(request, 'params', {
      get: () => params,
      set: given => {
        params = trimmed(given);
      },
    });

    const userAgent = request.get('User-Agent');
    if (trimmedFields) logger.info('Request data trimmed', { method, url, trimmedFields, ip, userAgent });
  } catch (error) {
    logger.error('Error in trim middleware', { error: (error as Error).message, method, url, ip });
  }
  next();
};

/**
 * Changes the value itself wherever it can: the copy of a large body would cost many times the body. Tells of each text
 * that had blanks around it, but not where the name of its member had some too.
 */
function trimmed(value: unknown, tell = () => {}): unknown {
  if (typeof value === 'string') {
    if (!isTrimmed(value)) tell();
    return value.trim();
  }
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    for (const [index, member] of value.entries()) value[index] = trimmed(member, tell);
    return value;
  }
  const record = value as Record<string, unknown>;
  const names = Object.keys(record);
  for (const name of names) record[name] = trimmed(record[name], isTrimmed(name) ? tell : undefined);
  if (names.every(name => isTrimmed(name) && isOwnName(name))) return record;
  const members = names.map(name => [name.trim(), record[name]] as const);
  return Object.fromEntries(members.filter(([name]) => isOwnName(name)));
}

const isTrimmed = (text: string) => text === text.trim();

/** What replaces "toString", for instance, would break whoever reads the object as a text. */
const isOwnName = (name: string) => !(name in Object.prototype);
