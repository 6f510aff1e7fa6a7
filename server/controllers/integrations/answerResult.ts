import type { Request, RequestHandler } from 'express';
import { type Failing, HandlerError } from '../../lib/errors.ts';

type Work = (request: Request) => Promise<object>;

/** Makes a handler that answers with what its work gives, as it is. */
export function relay(work: Work, failing: Failing): RequestHandler {
  return async (request, response) => {
    try {
      response.json(await work(request));
    } catch (error) {
      throw new HandlerError(error, failing);
    }
  };
}

/** The same with a result under `data`, and with its members once more beside it. */
export const answerResult = (work: Work, failing: Failing) =>
  relay(async request => {
    const data = await work(request);
    return { success: true, data, ...data };
  }, failing);

export const uploadsOf = ({ files }: Request) => (Array.isArray(files) ? files : []);
