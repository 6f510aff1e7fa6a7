import type { Request } from 'express';
import type { Failing } from '../../lib/errors.ts';
import { capitalized } from '../../utils/names.ts';
import { type Answer, handler } from '../answer.ts';

/**
 * Handler for reading data, with default messages: "Selling report retrieved successfully" and "Failed to retrieve
 * selling report".
 */
export const retrieving = (
  name: string,
  find: (request: Request) => Promise<Partial<Answer>>,
  textOverrides: Partial<Failing> = {},
) =>
  handler(
    { log: `${capitalized(name)} error:`, message: `Failed to retrieve ${name}`, ...textOverrides },
    async request => ({ message: `${capitalized(name)} retrieved successfully`, ...(await find(request)) }),
  );
