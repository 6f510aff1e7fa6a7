import type { Request } from 'express';
import type { FailureResponse } from '../../lib/errors.ts';
import { capitalized } from '../../utils/text.ts';
import { type HandlerResponse, handler } from '../handler.ts';

/**
 * Handler for reading data, with default messages: "Selling report retrieved successfully" and "Failed to retrieve
 * selling report".
 */
export const retrieveHandler = (
  name: string,
  find: (request: Request) => Promise<Partial<HandlerResponse>>,
  textOverrides: Partial<FailureResponse> = {},
) =>
  handler(
    { log: `${capitalized(name)} error:`, message: `Failed to retrieve ${name}`, ...textOverrides },
    async request => ({ message: `${capitalized(name)} retrieved successfully`, ...(await find(request)) }),
  );
