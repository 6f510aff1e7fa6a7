import type { RequestHandler } from 'express';
import { logger } from '../utils/logger.ts';

/** Trims all texts of the body, query and path parameters. Multipart forms are parsed later and stay untrimmed. */
export const trimRequestData: RequestHandler = (request, _response, next) => {
  const { method, originalUrl: url, ip, body = {} } = request;
  try {
    let trimmedFields = 0;
    request.body = trimDeep(body, () => {
      trimmedFields += 1;
    });
    // Express parses the query again at each access, and replaces the path parameters for each route.
    Object.defineProperty(request, 'query', { value: trimDeep(request.query) });
    let params: unknown = request.params;
    Object.defineProperty(request, 'params', {
      get: () => params,
      set: given => {
        params = trimDeep(given);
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
 * Trims in place where possible, because copying a large body would cost many times its memory. Calls `onTrim` for each
 * trimmed text, except for members whose name is trimmed, too.
 */
function trimDeep(value: unknown, onTrim = () => {}): unknown {
  if (typeof value === 'string') {
    if (!isTrimmed(value)) onTrim();
    return value.trim();
  }
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    for (const [index, member] of value.entries()) value[index] = trimDeep(member, onTrim);
    return value;
  }
  const record = value as Record<string, unknown>;
  const names = Object.keys(record);
  for (const name of names) record[name] = trimDeep(record[name], isTrimmed(name) ? onTrim : undefined);
  if (names.every(name => isTrimmed(name) && isSafeName(name))) return record;
  const members = names.map(name => [name.trim(), record[name]] as const);
  return Object.fromEntries(members.filter(([name]) => isSafeName(name)));
}

const isTrimmed = (text: string) => text === text.trim();

/** Excludes names such as "toString", which would break the conversion of the object to a text. */
const isSafeName = (name: string) => !(name in Object.prototype);
