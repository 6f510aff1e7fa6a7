import { HttpError } from '../../lib/errors.ts';
import type { AnyModel } from '../../lib/model/model.ts';
import type { ModelRecord } from '../../lib/model/record.ts';
import type { AnyQuery } from '../../lib/model/types.ts';
import { WITH_COMPANY } from '../../model/access/company.ts';
import type { pageInfo } from '../../utils/pagination.ts';
import { capitalized } from '../../utils/text.ts';
import { requireEmailFormat } from '../access/accountRules.ts';
import type { ActivitySubject } from '../activityService.ts';
import { findCompanyRecord, requireFound } from '../companyRecords.ts';
import { deleteOrSoftDelete, notDeleted } from '../deletedRecords.ts';
import { findListPage, type ListQuery } from '../listPage.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';

/** Form fields by column name. */
type Form = Record<string, unknown>;

interface CatalogRecord extends ModelRecord {
  company_id: number;
  name: string;
  [field: string]: unknown;
}

interface Kind {
  /** Singular and plural in messages. */
  one: ActivitySubject;
  many: string;
  model: AnyModel;
  /** Columns that requests can set. The texts among them are searched. */
  fields: readonly string[];
  /** Columns in lists for select fields. */
  choiceFields: readonly string[];
  nameMissing: string;
  /** Stores an empty text as null. */
  emptyMeansNone?: boolean;
  /** Converts the pagination to the format that clients of this list expect. */
  formatPagination?(pagination: ReturnType<typeof pageInfo>): object;
  /** Runs before a deletion. Throws if other records still need this one, or removes the references to it. */
  beforeDeletion?(key: number, companyId: number): Promise<void>;
}

/** CRUD service for simple catalog records: a name and a few texts. */
export class CatalogRecordService {
  readonly kind: Kind;

  constructor(kind: Kind) {
    this.kind = kind;
  }

  async list(companyId: number, query: ListQuery) {
    const { model, fields, formatPagination } = this.kind;
    const searched = fields.filter(field => isText(model, field));
    const where = { company_id: requireCompanyId(companyId) };
    const list = await findListPage(model, query, { searched, where, include: WITH_COMPANY as object });
    return { ...list, pagination: formatPagination?.(list.pagination) ?? list.pagination };
  }

  getAllForDropdown(companyId: number): Promise<object[]> {
    const { model, choiceFields } = this.kind;
    return model.findAll({
      where: { company_id: requireCompanyId(companyId), ...notDeleted(model) },
      columns: choiceFields,
      order: { name: 'asc', [model.key]: 'asc' },
    });
  }

  getById(companyId: number, id: unknown): Promise<CatalogRecord> {
    return this.#require(companyId, id, { include: WITH_COMPANY });
  }

  async create(companyId: number, form: Form): Promise<CatalogRecord> {
    const { model, nameMissing } = this.kind;
    if (!companyId || !form.name) throw new HttpError(400, nameMissing);
    return model.create({ ...this.#read(form), company_id: companyId }).catch(rethrowAsHttpError);
  }

  /** Returns the changed record and the changed fields. */
  async update(companyId: number, id: unknown, form: Form) {
    const record = await this.#require(companyId, id);
    const changes = this.#read(form);
    await record.save(changes).catch(rethrowAsHttpError);
    return { record, changes };
  }

  async delete(companyId: number, id: unknown): Promise<CatalogRecord> {
    const { model, beforeDeletion } = this.kind;
    const record = await this.#require(companyId, id, { lock: true });
    const key = Number(record[model.key]);
    await beforeDeletion?.(key, companyId);
    await deleteOrSoftDelete(model, key, companyId);
    return record;
  }

  async #require(companyId: number, id: unknown, query?: Pick<AnyQuery, 'include' | 'lock'>) {
    const record: CatalogRecord | undefined = await findCompanyRecord(this.kind.model, id, companyId, query);
    return requireFound(record, `${capitalized(this.kind.one)} not found`);
  }

  /** Column values for the fields in the form. */
  #read(form: Form): Form {
    const { fields, emptyMeansNone } = this.kind;
    if (fields.includes('email') && form.email) requireEmailFormat(String(form.email));
    const isNone = (value: unknown) => emptyMeansNone && value === '';
    const given = fields.filter(field => form[field] !== undefined);
    return Object.fromEntries(given.map(field => [field, isNone(form[field]) ? null : form[field]]));
  }
}

const isText = ({ definition }: AnyModel, column: string) =>
  ['text', 'longText'].includes(definition.columns[column]?.type.kind ?? '');

/** Company 0, of users without a company, has no records. */
function requireCompanyId(companyId: number): number {
  if (!companyId) throw new HttpError(400, 'Company ID is required');
  return companyId;
}
