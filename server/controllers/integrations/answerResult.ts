import type { Request, RequestHandler } from 'express';
import { type Failing, HandlerError } from '../../lib/errors.ts';
import type { Upload } from '../../services/integrations/uploads.ts';

/** Makes a handler that answers with a result under `data`, and with its members once more beside it. */
export function answerResult(work: (request: Request) => Promise<object>, failing: Failing): RequestHandler {
  return async (request, response) => {
    try {
      const data = await work(request);
      response.json({ success: true, data, ...data });
    } catch (error) {
      throw new HandlerError(error, failing);
    }
  };
}

export const uploadsOf = ({ files }: Request): Upload[] => (Array.isArray(files) ? files : []);
