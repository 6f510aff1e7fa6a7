import type { Request } from 'express';
import { ChecklistService } from '../../services/integrations/checklistService.ts';
import type { SubmissionForm } from '../../services/integrations/checklistSubmissionForm.ts';
import { answer, requireCompany } from '../answer.ts';

const NO_COMPANY = 'Company context is required';

/** Whoever belongs to no company has no checklists. */
const companyOf = ({ user }: Request) => user.company_id ?? 0;

/** Whoever makes or changes something. */
const authorOf = (request: Request) => ({
  company_id: requireCompany(request, NO_COMPANY),
  user_id: request.user.user_id,
});

export const ChecklistTemplateController = {
  list: answer(
    async request => ({
      message: 'Checklist templates retrieved successfully',
      ...(await ChecklistService.listTemplates(companyOf(request), request.query)),
    }),
    { log: 'Checklist template list error:', message: 'Failed to retrieve checklist templates' },
  ),
  getById: answer(
    async request => ({
      message: 'Checklist template retrieved successfully',
      data: await ChecklistService.getTemplateById(companyOf(request), request.params.id),
    }),
    { log: 'Checklist template get error:', message: 'Failed to retrieve checklist template' },
  ),
  create: answer(
    async request => ({
      status: 201,
      message: 'Checklist template created successfully',
      data: await ChecklistService.createTemplate(authorOf(request), request.body ?? {}),
    }),
    {
      log: 'Checklist template create error:',
      message: 'Failed to create checklist template',
      statuses: { [NO_COMPANY]: 400 },
    },
  ),
  update: answer(
    async request => ({
      message: 'Checklist template updated successfully',
      data: await ChecklistService.updateTemplate(authorOf(request), request.params.id, request.body ?? {}),
    }),
    { log: 'Checklist template update error:', message: 'Failed to update checklist template' },
  ),
  delete: answer(
    async request => {
      await ChecklistService.deleteTemplate(companyOf(request), request.params.id);
      return { message: 'Checklist template deleted successfully' };
    },
    { log: 'Checklist template delete error:', message: 'Failed to delete checklist template' },
  ),
};

/** The photos stand beside the other members of the form. */
const formOf = ({ body, files }: Request): SubmissionForm => ({
  ...body,
  photos: Array.isArray(files) ? files : [],
});

export const ChecklistSubmissionController = {
  list: answer(
    async request => ({
      message: 'Checklist submissions retrieved successfully',
      ...(await ChecklistService.listSubmissions(companyOf(request), request.query)),
    }),
    { log: 'Checklist submission list error:', message: 'Failed to retrieve checklist submissions' },
  ),
  getById: answer(
    async request => ({
      message: 'Checklist submission retrieved successfully',
      data: await ChecklistService.getSubmissionById(companyOf(request), request.params.id),
    }),
    { log: 'Checklist submission get error:', message: 'Failed to retrieve checklist submission' },
  ),
  create: answer(
    async request => ({
      status: 201,
      message: 'Checklist submission created successfully',
      data: await ChecklistService.createSubmission(authorOf(request), formOf(request)),
    }),
    {
      log: 'Checklist submission create error:',
      message: 'Failed to create checklist submission',
      statuses: { [NO_COMPANY]: 400, 'Checklist template not found': 400 },
    },
  ),
  update: answer(
    async request => ({
      message: 'Checklist submission updated successfully',
      data: await ChecklistService.updateSubmission(authorOf(request), request.params.id, formOf(request)),
    }),
    { log: 'Checklist submission update error:', message: 'Failed to update checklist submission' },
  ),
};
