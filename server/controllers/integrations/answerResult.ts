import type { Request, RequestHandler } from 'express';
import { type Failing, HandlerError } from '../../lib/errors.ts';

type Work = (request: Request) => Promise<object>;

/** Makes a handler that answers with what its work gives, as it is. */
export function relay(failure: Failing, work: Work): RequestHandler {
  return async (request, response) => {
    try {
      response.json(await work(request));
    } catch (error) {
      throw new HandlerError(error, failure);
    }
  };
}

/** The same with a result under `data`, and with its members once more beside it. */
export const answerResult = (failure: Failing, work: Work) =>
  relay(failure, async request => {
    const data = await work(request);
    return { success: true, data, ...data };
  });

export const uploadsOf = ({ files }: Request) => (Array.isArray(files) ? files : []);
