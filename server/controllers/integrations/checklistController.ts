import type { Request } from 'express';
import type { RequestUser } from '../../services/access/requestUser.ts';
import { ChecklistService } from '../../services/integrations/checklistService.ts';
import type { SubmissionForm } from '../../services/integrations/checklistSubmissionForm.ts';
import { handler, sellerOf } from '../answer.ts';
import { uploadsOf } from './answerResult.ts';

const NO_COMPANY = 'Company context is required';

/** Whoever belongs to no company has no checklists. */
const companyOf = ({ user }: Request) => user.company_id;

/** The photos stand beside the other members of the form. A template has none. */
const formOf = (request: Request): SubmissionForm => ({ ...request.body, photos: uploadsOf(request) });

interface Operations {
  list: (company_id: number, query: Request['query']) => Promise<object>;
  getById: (company_id: number, id: unknown) => Promise<object>;
  create: (author: RequestUser, form: Request['body']) => Promise<object>;
  update: (author: RequestUser, id: unknown, form: Request['body']) => Promise<object>;
}

/** The handlers that templates and submissions both have. */
const checklistController = (kind: string, { list, getById, create, update }: Operations) => ({
  list: handler(
    { log: `Checklist ${kind} list error:`, message: `Failed to retrieve checklist ${kind}s` },
    async request => ({
      message: `Checklist ${kind}s retrieved successfully`,
      ...(await list(companyOf(request), request.query)),
    }),
  ),
  getById: handler(
    { log: `Checklist ${kind} get error:`, message: `Failed to retrieve checklist ${kind}` },
    async request => ({
      message: `Checklist ${kind} retrieved successfully`,
      data: await getById(companyOf(request), request.params.id),
    }),
  ),
  create: handler(
    {
      log: `Checklist ${kind} create error:`,
      message: `Failed to create checklist ${kind}`,
      statuses: { [NO_COMPANY]: 400, 'Checklist template not found': 400 },
    },
    async request => ({
      status: 201,
      message: `Checklist ${kind} created successfully`,
      data: await create(sellerOf(request), formOf(request)),
    }),
  ),
  update: handler(
    { log: `Checklist ${kind} update error:`, message: `Failed to update checklist ${kind}` },
    async request => ({
      message: `Checklist ${kind} updated successfully`,
      data: await update(sellerOf(request), request.params.id, formOf(request)),
    }),
  ),
});

export const ChecklistTemplateController = {
  ...checklistController('template', {
    list: ChecklistService.listTemplates,
    getById: ChecklistService.getTemplateById,
    create: ChecklistService.createTemplate,
    update: ChecklistService.updateTemplate,
  }),
  delete: handler(
    { log: 'Checklist template delete error:', message: 'Failed to delete checklist template' },
    async request => {
      await ChecklistService.deleteTemplate(companyOf(request), request.params.id);
      return { message: 'Checklist template deleted successfully' };
    },
  ),
};

export const ChecklistSubmissionController = checklistController('submission', {
  list: ChecklistService.listSubmissions,
  getById: ChecklistService.getSubmissionById,
  create: ChecklistService.createSubmission,
  update: ChecklistService.updateSubmission,
});
