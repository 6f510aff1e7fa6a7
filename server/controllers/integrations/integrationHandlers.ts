import type { Request, RequestHandler } from 'express';
import { type FailureResponse, HandlerError } from '../../lib/errors.ts';

type Work = (request: Request) => Promise<object>;

/** Creates a handler that responds with the result of `work` as it is, without a common response format. */
export function jsonHandler(failure: FailureResponse, work: Work): RequestHandler {
  return async (request, response) => {
    try {
      response.json(await work(request));
    } catch (error) {
      throw new HandlerError(error, failure);
    }
  };
}

/** Like `jsonHandler`, with the result under `data` and its members repeated at the top level. */
export const integrationHandler = (failure: FailureResponse, work: Work) =>
  jsonHandler(failure, async request => {
    const data = await work(request);
    return { success: true, data, ...data };
  });

export const uploadsOf = ({ files }: Request) => (Array.isArray(files) ? files : []);
