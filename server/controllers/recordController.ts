import type { Request } from 'express';
import type { FailureResponse } from '../lib/errors.ts';
import { type ActivitySubject, ActivityTrack } from '../services/activityService.ts';
import { capitalized } from '../utils/text.ts';
import { failureTexts, type HandlerResponse, handler } from './handler.ts';

/** Operations on one kind of records, and their texts. */
interface Kind<Made extends object, Gone extends object> {
  /** Singular and plural in messages. The plural defaults to an added "s". */
  name: string;
  many?: string;
  /** Primary key column. */
  key: string;
  list(request: Request): Promise<HandlerResponse>;
  get(request: Request): Promise<object>;
  create(request: Request): Promise<Made>;
  update(request: Request): Promise<{ record: object; changes: object }>;
  delete(request: Request): Promise<Gone>;
  /** Description in the activity log of a created or deleted record. */
  describeCreated(record: Made, form: Request['body']): object;
  describeDeleted(record: Gone): object;
  /** Response statuses by error message, where they differ from the status of the error. */
  statuses?: { create: FailureResponse['statuses']; update: FailureResponse['statuses'] };
}

/** CRUD handlers for one kind of records. Each view and change is written to the activity log. */
export function recordController<Made extends object, Gone extends object>(kind: Kind<Made, Gone>) {
  const { name: one, many = `${one}s`, key, statuses } = kind;
  const [One, Many] = [capitalized(one), capitalized(many)];
  // As in the activity log: "pos_terminal".
  const subject = one.toLowerCase().replaceAll(' ', '_') as ActivitySubject;
  const trackActivity = (
    event: keyof typeof ActivityTrack,
    record: object,
    { user: { user_id: userId, company_id: companyId } }: Request,
    description?: object,
  ) =>
    ActivityTrack[event](subject, (record as Record<string, unknown>)[key], {
      userId,
      companyId,
      description,
    });
  return {
    getAll: handler(failureTexts(`get all ${many}`, `retrieving ${many}`), async request => ({
      message: `${Many} retrieved successfully`,
      ...(await kind.list(request)),
    })),

    getById: handler(failureTexts(`get ${one} by ID`, `retrieving ${one}`), async request => {
      const data = await kind.get(request);
      await trackActivity('viewed', data, request);
      return { message: `${One} retrieved successfully`, data };
    }),

    create: handler(failureTexts(`create ${one}`, `creating ${one}`, statuses?.create), async request => {
      const data = await kind.create(request);
      await trackActivity('created', data, request, kind.describeCreated(data, request.body));
      return { status: 201, message: `${One} created successfully`, data };
    }),

    update: handler(failureTexts(`update ${one}`, `updating ${one}`, statuses?.update), async request => {
      const { record, changes } = await kind.update(request);
      await trackActivity('updated', record, request, changes);
      return { message: `${One} updated successfully`, data: record };
    }),

    delete: handler(failureTexts(`delete ${one}`, `deleting ${one}`), async request => {
      const record = await kind.delete(request);
      await trackActivity('deleted', record, request, kind.describeDeleted(record));
      return { message: `${One} deleted successfully` };
    }),
  };
}
