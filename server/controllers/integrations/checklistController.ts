/*
 * Builds the handlers for checklist templates and submissions from one factory, which is given the
 * service functions of each kind. Reads go through `retrieveHandler`, changes through
 * `changeHandler`, which derives the messages from the action and the kind. Create and update
 * merge uploaded photos into the form; create alone insists on a user with a company.
 */
import type { Request } from 'express';
import type { RequestUser } from '../../services/access/requestUser.ts';
import { ChecklistService } from '../../services/checklists/checklistService.ts';
import type { SubmissionForm } from '../../services/checklists/checklistSubmissionForm.ts';
import { type HandlerResponse, handler, requireCompanyUser } from '../handler.ts';
import { retrieveHandler } from '../reports/retrieveHandler.ts';
import { uploadsOf } from './integrationHandlers.ts';

/**
 * Must equal the default message of `requireCompany`. It serves as the key that turns the 403 into
 * a 400 on create, so changing one text without the other would bring back the 403.
 */
const NO_COMPANY = 'Company context is required';

/** Adds uploaded photos to the form fields. Templates have none. */
const formOf = (request: Request): SubmissionForm => ({ ...request.body, photos: uploadsOf(request) });

/**
 * Signatures that the services of both kinds must share. The functions are called detached from
 * their object, so they cannot rely on `this`.
 */
interface Operations {
  /**
   * The result is handed to `retrieveHandler` as it is, whereas that of `getById` is first put
   * under `data`.
   */
  list: (company_id: number, query: Request['query']) => Promise<object>;
  getById: (company_id: number, id: unknown) => Promise<object>;
  create: (author: RequestUser, form: Request['body']) => Promise<object>;
  /**
   * The author may have company 0 here, because update passes on `request.user` unchecked. The id
   * is the raw path parameter.
   */
  update: (author: RequestUser, id: unknown, form: Request['body']) => Promise<object>;
}

/**
 * Creates a handler with the messages "Checklist template created successfully" and "Failed to create checklist
 * template".
 */
const changeHandler = (
  action: 'create' | 'update' | 'delete',
  kind: string,
  work: (request: Request) => Promise<HandlerResponse>,
) =>
  handler(
    {
      log: `Checklist ${kind} ${action} error:`,
      message: `Failed to ${action} checklist ${kind}`,
      statuses: action === 'create' ? { [NO_COMPANY]: 400 } : {},
    },
    async request => ({ message: `Checklist ${kind} ${action}d successfully`, ...(await work(request)) }),
  );

/** Handlers that templates and submissions have in common. Company 0, of users without a company, has no checklists. */
const checklistController = (kind: string, { list, getById, create, update }: Operations) => ({
  list: retrieveHandler(`checklist ${kind}s`, ({ user, query }) => list(user.company_id, query), {
    log: `Checklist ${kind} list error:`,
  }),
  getById: retrieveHandler(
    `checklist ${kind}`,
    async ({ user, params }) => ({ data: await getById(user.company_id, params.id) }),
    { log: `Checklist ${kind} get error:` },
  ),
  create: changeHandler('create', kind, async request => ({
    status: 201,
    data: await create(requireCompanyUser(request), formOf(request)),
  })),
  update: changeHandler('update', kind, async request => ({
    data: await update(request.user, request.params.id, formOf(request)),
  })),
});

/**
 * Templates can be deleted in addition to the common operations. The action "delete" and the kind
 * "template" give the message "Checklist template deleted successfully".
 */
export const ChecklistTemplateController = {
  ...checklistController('template', {
    list: ChecklistService.listTemplates,
    getById: ChecklistService.getTemplateById,
    create: ChecklistService.createTemplate,
    update: ChecklistService.updateTemplate,
  }),
  delete: changeHandler('delete', 'template', async ({ user, params }) => {
    await ChecklistService.deleteTemplate(user.company_id, params.id);
    // Nothing to add: `changeHandler` supplies the message.
    return {};
  }),
};

/**
 * Has no `delete`, so a route for it would find no handler here.
 */
export const ChecklistSubmissionController = checklistController('submission', {
  list: ChecklistService.listSubmissions,
  getById: ChecklistService.getSubmissionById,
  create: ChecklistService.createSubmission,
  update: ChecklistService.updateSubmission,
});
