import type { Request } from 'express';
import type { Failing } from '../lib/errors.ts';
import { type ActivitySubject, ActivityTrack } from '../services/activityService.ts';
import { capitalized } from '../utils/names.ts';
import { type Answer, failing, handler } from './answer.ts';

/** What a request can do with the records of a kind. */
interface Kind<Made extends object, Gone extends object> {
  /** What messages call one record, and many, where that takes more than an "s". */
  name: string;
  many?: string;
  /** The column of its key. */
  key: string;
  list(request: Request): Promise<Answer>;
  get(request: Request): Promise<object>;
  create(request: Request): Promise<Made>;
  update(request: Request): Promise<{ record: object; changes: object }>;
  delete(request: Request): Promise<Gone>;
  /** What the activity log says of a new record, and of one that has gone. */
  tellNew(record: Made, form: Request['body']): object;
  tellGone(record: Gone): object;
  /** Refusals that have another status here than where they are made. */
  statuses?: { create: Failing['statuses']; update: Failing['statuses'] };
}

/** The handlers that lists of records have in common. The activity log tells who has seen or changed one. */
export function recordController<Made extends object, Gone extends object>(kind: Kind<Made, Gone>) {
  const { name: one, many = `${one}s`, key, statuses } = kind;
  const [One, Many] = [capitalized(one), capitalized(many)];
  // The log has no capitals: "pos_terminal".
  const subject = one.toLowerCase().replaceAll(' ', '_') as ActivitySubject;
  const note = (
    deed: keyof typeof ActivityTrack,
    record: object,
    { user: { user_id: userId, company_id: companyId } }: Request,
    description?: object,
  ) =>
    ActivityTrack[deed](subject, (record as Record<string, unknown>)[key], {
      userId,
      companyId,
      description,
    });
  return {
    getAll: handler(failing(`get all ${many}`, `retrieving ${many}`), async request => ({
      message: `${Many} retrieved successfully`,
      ...(await kind.list(request)),
    })),

    getById: handler(failing(`get ${one} by ID`, `retrieving ${one}`), async request => {
      const data = await kind.get(request);
      await note('viewed', data, request);
      return { message: `${One} retrieved successfully`, data };
    }),

    create: handler(failing(`create ${one}`, `creating ${one}`, statuses?.create), async request => {
      const data = await kind.create(request);
      await note('created', data, request, kind.tellNew(data, request.body));
      return { status: 201, message: `${One} created successfully`, data };
    }),

    update: handler(failing(`update ${one}`, `updating ${one}`, statuses?.update), async request => {
      const { record, changes } = await kind.update(request);
      await note('updated', record, request, changes);
      return { message: `${One} updated successfully`, data: record };
    }),

    delete: handler(failing(`delete ${one}`, `deleting ${one}`), async request => {
      const record = await kind.delete(request);
      await note('deleted', record, request, kind.tellGone(record));
      return { message: `${One} deleted successfully` };
    }),
  };
}
