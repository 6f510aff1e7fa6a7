/*
 * Manages checklist templates and the submissions that users fill in, looking records up by key
 * together with the company, so that another company's record is reported as not found. Writes
 * clean the form values, save them and then load the record again with its relations, so a change
 * returns the same shape as a plain read. Lookups take a shared lock unless told otherwise. The
 * locks last only as long as the surrounding transaction, which the methods here expect from their
 * caller.
 */
import { HttpError } from '../../lib/errors.ts';
import { ChecklistSubmission } from '../../model/checklistSubmission.ts';
import { ChecklistTemplate } from '../../model/checklistTemplate.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { trimmedText } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord, requireCompanyRecord, requireFound } from '../companyRecords.ts';
import { findListPage, type ListQuery } from '../listPage.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { sanitizeFields } from './checklistFields.ts';
import { readAnswers, type SubmissionForm } from './checklistSubmissionForm.ts';

/**
 * Limits what responses reveal of a user to these columns.
 */
const USER_COLUMNS = { columns: ['user_id', 'username', 'full_name'] } as const;
const TEMPLATE_RELATIONS = {
  company: { columns: ['company_id', 'name'] },
  creator: USER_COLUMNS,
  updater: USER_COLUMNS,
} as const;
/**
 * The template is joined as it is now, so a submission is returned with the current fields even if
 * the template was edited after it was filled in.
 */
const SUBMISSION_RELATIONS = {
  template: { columns: ['checklist_template_id', 'title', 'description', 'status', 'fields'] },
  respondent: USER_COLUMNS,
} as const;

interface TemplateForm {
  title?: unknown;
  description?: unknown;
  status?: 'draft' | 'active' | 'archived';
  fields?: unknown;
}

/** Checklist templates and submissions, limited to the user's company. */
export const ChecklistService = {
  async listTemplates(company_id: number, { status, search, ...query }: ListQuery) {
    // `pageOf` keeps only page and limit, so the search text has to be added back. Other query
    // members, such as a sort column, have no effect here.
    const wanted = { ...pageOf(query), search };
    const choice = {
      filters: { status },
      searched: ['title', 'description'],
      where: { company_id },
      include: TEMPLATE_RELATIONS,
    } as const;
    return withAtLeastOnePage(await findListPage(ChecklistTemplate, wanted, choice));
  },

  getTemplateById: (company_id: number, id: unknown) =>
    requireTemplate(company_id, id, { include: TEMPLATE_RELATIONS }),

  async createTemplate({ company_id, user_id }: RequestUser, form: TemplateForm) {
    const fields = sanitizeFields(form.fields);
    const { checklist_template_id } = await ChecklistTemplate.create({
      company_id,
      title: trimmedText(form.title),
      description: trimmedText(form.description) || null,
      status: form.status || undefined,
      fields,
      created_by: user_id,
      updated_by: user_id,
    }).catch(rethrowAsHttpError);
    return ChecklistService.getTemplateById(company_id, checklist_template_id);
  },

  async updateTemplate({ company_id, user_id }: RequestUser, id: unknown, form: TemplateForm) {
    const template = await ChecklistService.getTemplateById(company_id, id);
    const { title, description, status, fields } = form;
    // Undefined leaves a column as it is, while null clears it: an absent description stays, a
    // blank one is removed. Absent or null fields stay too, but an empty array reaches
    // `sanitizeFields` and is refused.
    const changes = {
      title: title === undefined ? undefined : trimmedText(title),
      description: description === undefined ? undefined : trimmedText(description) || null,
      status: status || undefined,
      fields: fields ? sanitizeFields(fields) : undefined,
      updated_by: user_id,
    };
    await template.save(changes).catch(rethrowAsHttpError);
    return ChecklistService.getTemplateById(company_id, id);
  },

  async deleteTemplate(company_id: number, id: unknown) {
    // In a transaction, this lock conflicts with the shared one that `createSubmission` takes on
    // the template. Without it, a submission could be added between the count and the deletion.
    const { checklist_template_id } = await requireTemplate(company_id, id, { lock: true });
    // Status is not part of the condition, so a draft also blocks the deletion.
    if (await ChecklistSubmission.count({ checklist_template_id })) {
      throw new HttpError(409, 'A checklist that somebody has filled in cannot be deleted');
    }
    await ChecklistTemplate.destroy({ checklist_template_id });
  },

  async listSubmissions(company_id: number, { status, checklist_template_id, ...query }: ListQuery) {
    const choice = {
      filters: { status, checklist_template_id },
      where: { company_id },
      include: SUBMISSION_RELATIONS,
    };
    return withAtLeastOnePage(await findListPage(ChecklistSubmission, pageOf(query), choice));
  },

  getSubmissionById: (company_id: number, id: unknown) =>
    requireSubmission(company_id, id, { include: SUBMISSION_RELATIONS }),

  async createSubmission({ company_id, user_id }: RequestUser, form: SubmissionForm) {
    const answers = readAnswers(form);
    const { checklist_template_id: id } = form;
    // A missing template gives 400 here instead of the 404 of `requireTemplate`, because its key
    // is part of the form and not the record being requested.
    const template = await requireCompanyRecord(ChecklistTemplate, id, company_id, NO_TEMPLATE);
    const { checklist_submission_id } = await ChecklistSubmission.create({
      checklist_template_id: template.checklist_template_id,
      company_id,
      ...statusOf(form),
      respondent_user_id: user_id,
      respondent_name: trimmedText(form.respondent_name) || null,
      answers,
    }).catch(rethrowAsHttpError);
    return ChecklistService.getSubmissionById(company_id, checklist_submission_id);
  },

  async updateSubmission({ company_id, user_id }: RequestUser, id: unknown, form: SubmissionForm) {
    // The new answers may build on the stored ones: a request with only the photo `image_7` adds
    // the answer `7` to them. The lock keeps two such requests in transactions from reading the
    // same answers and losing one photo.
    const submission = await requireSubmission(company_id, id, { lock: true });
    const { respondent_name: name } = form;
    // The first known respondent stays when someone else edits the submission; the current user is
    // entered only if there was none. Setting the status back to draft leaves the earlier
    // `submitted_at` in place.
    const changes = {
      ...statusOf(form),
      respondent_user_id: submission.respondent_user_id ?? user_id,
      respondent_name: name === undefined ? undefined : trimmedText(name) || null,
      answers: readAnswers(form, submission.answers),
    };
    await submission.save(changes).catch(rethrowAsHttpError);
    return ChecklistService.getSubmissionById(company_id, id);
  },
};

const NO_TEMPLATE = 'Checklist template not found';

/**
 * Passing only `include` keeps the default shared lock of `findCompanyRecord`, and passing only
 * `lock` loads no relations.
 */
const requireTemplate = async (
  company_id: number,
  id: unknown,
  how: Parameters<typeof findCompanyRecord>[3],
) => requireFound(await findCompanyRecord(ChecklistTemplate, id, company_id, how), NO_TEMPLATE);

const requireSubmission = async (
  company_id: number,
  id: unknown,
  how: Parameters<typeof findCompanyRecord>[3],
) =>
  requireFound(
    await findCompanyRecord(ChecklistSubmission, id, company_id, how),
    'Checklist submission not found',
  );

/** Every submission updates `submitted_at`. */
const statusOf = ({ status }: SubmissionForm) => ({
  status: status || undefined,
  submitted_at: status === 'submitted' ? formatBusinessDateTime() : undefined,
});

/**
 * A limit that is missing, zero or not a number becomes undefined, which leaves the choice to
 * `findListPage`; "25" becomes 25.
 */
const pageOf = ({ page, limit }: ListQuery) => ({ page, limit: Number(limit) || undefined });

/** Reports at least one page, also for an empty list. */
function withAtLeastOnePage<List extends { pagination: { totalPages: number } }>({
  pagination,
  ...list
}: List) {
  return { ...list, pagination: { ...pagination, totalPages: Math.max(pagination.totalPages, 1) } };
}
