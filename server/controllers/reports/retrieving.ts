import type { Request } from 'express';
import type { Failing } from '../../lib/errors.ts';
import { capitalized } from '../../utils/names.ts';
import { type Answer, handler } from '../answer.ts';

/**
 * Answers under the name of what was found: "Selling report retrieved successfully", or "Failed to retrieve selling
 * report". What is found can say it in other words.
 */
export const retrieving = (
  name: string,
  find: (request: Request) => Promise<Partial<Answer>>,
  failing: Partial<Failing> = {},
) =>
  handler(
    { log: `${capitalized(name)} error:`, message: `Failed to retrieve ${name}`, ...failing },
    async request => ({ message: `${capitalized(name)} retrieved successfully`, ...(await find(request)) }),
  );
