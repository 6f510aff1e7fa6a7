import type { Request } from 'express';
import type { RequestUser } from '../../services/access/requestUser.ts';
import { ChecklistService } from '../../services/integrations/checklistService.ts';
import type { SubmissionForm } from '../../services/integrations/checklistSubmissionForm.ts';
import { type Answer, handler, sellerOf } from '../answer.ts';
import { retrieving } from '../reports/retrieving.ts';
import { uploadsOf } from './answerResult.ts';

const NO_COMPANY = 'Company context is required';

/** The photos stand beside the other members of the form. A template has none. */
const formOf = (request: Request): SubmissionForm => ({ ...request.body, photos: uploadsOf(request) });

interface Operations {
  list: (company_id: number, query: Request['query']) => Promise<object>;
  getById: (company_id: number, id: unknown) => Promise<object>;
  create: (author: RequestUser, form: Request['body']) => Promise<object>;
  update: (author: RequestUser, id: unknown, form: Request['body']) => Promise<object>;
}

/** Answers "Checklist template created successfully", or "Failed to create checklist template". */
const changing = (
  deed: 'create' | 'update' | 'delete',
  kind: string,
  work: (request: Request) => Promise<Answer>,
) =>
  handler(
    {
      log: `Checklist ${kind} ${deed} error:`,
      message: `Failed to ${deed} checklist ${kind}`,
      statuses: deed === 'create' ? { [NO_COMPANY]: 400 } : {},
    },
    async request => ({ message: `Checklist ${kind} ${deed}d successfully`, ...(await work(request)) }),
  );

/** The handlers that templates and submissions both have. Whoever belongs to no company has none of them. */
const checklistController = (kind: string, { list, getById, create, update }: Operations) => ({
  list: retrieving(`checklist ${kind}s`, ({ user, query }) => list(user.company_id, query), {
    log: `Checklist ${kind} list error:`,
  }),
  getById: retrieving(
    `checklist ${kind}`,
    async ({ user, params }) => ({ data: await getById(user.company_id, params.id) }),
    { log: `Checklist ${kind} get error:` },
  ),
  create: changing('create', kind, async request => ({
    status: 201,
    data: await create(sellerOf(request), formOf(request)),
  })),
  update: changing('update', kind, async request => ({
    data: await update(request.user, request.params.id, formOf(request)),
  })),
});

export const ChecklistTemplateController = {
  ...checklistController('template', {
    list: ChecklistService.listTemplates,
    getById: ChecklistService.getTemplateById,
    create: ChecklistService.createTemplate,
    update: ChecklistService.updateTemplate,
  }),
  delete: changing('delete', 'template', async ({ user, params }) => {
    await ChecklistService.deleteTemplate(user.company_id, params.id);
    return {};
  }),
};

export const ChecklistSubmissionController = checklistController('submission', {
  list: ChecklistService.listSubmissions,
  getById: ChecklistService.getSubmissionById,
  create: ChecklistService.createSubmission,
  update: ChecklistService.updateSubmission,
});
