import { HttpError } from '../lib/errors.ts';
import { containing } from '../lib/model/conditions.ts';
import type { Model } from '../lib/model/model.ts';
import type { Relations } from '../lib/model/relations.ts';
import type { Includes, Where } from '../lib/model/types.ts';
import { PAGINATION } from '../utils/constants.ts';
import { pageInfo, readPage } from '../utils/pagination.ts';
import { notDeleted } from './deletedRecords.ts';
import { refuse } from './refuse.ts';

/** The query of a list. Every member beside these five is a filter. */
export interface ListQuery {
  page?: unknown;
  limit?: unknown;
  search?: unknown;
  sortBy?: unknown;
  sortOrder?: unknown;
  [filter: string]: unknown;
}

interface CrudServiceOptions<Row, Included> {
  /** The columns in which the search text of a list is looked for. */
  searchFields: readonly (keyof Row & string)[];
  /** The related records that come with each row, unless a call names others. */
  defaultIncludes?: Included;
}

/** Lists, reads and changes the rows of one model. */
export class CrudService<
  Row extends object,
  New extends object,
  Links extends Relations,
  const Default extends Includes<Links> = Record<never, never>,
> {
  readonly #model: Model<Row, New, Links>;
  readonly #options: CrudServiceOptions<Row, Default>;

  constructor(model: Model<Row, New, Links>, options: CrudServiceOptions<Row, Default>) {
    this.#model = model;
    this.#options = options;
  }

  /** A page of the rows that match the query and, where there is one, the condition. */
  async list<const Included extends Includes<Links> = Default>(
    { page, limit, search, sortBy, sortOrder, ...filters }: ListQuery,
    { where = {}, include }: { where?: Where<Row>; include?: Included } = {},
  ) {
    const asked = readPage({ page, limit });
    const wanted = { ...asked, limit: Math.min(asked.limit, PAGINATION.MAX_LIMIT) };
    const { rows, count } = await this.#model.findPage({
      where: {
        and: [this.#conditionOf(filters), this.#matching(search), notDeleted(this.#model), where],
      } as Where<object>,
      include: this.#included(include),
      order: this.#orderBy(sortBy, sortOrder),
      limit: wanted.limit,
      offset: (wanted.page - 1) * wanted.limit,
    });
    return { data: rows, pagination: pageInfo(wanted, count) };
  }

  /** The row with the key, or none. */
  getById<const Included extends Includes<Links> = Default>(
    key: unknown,
    { include }: { include?: Included } = {},
  ) {
    return this.#model.findByKey(key, { include: this.#included(include) });
  }

  create(values: New) {
    return this.#model.create(values).catch(refuse);
  }

  /** The row as it is after the change, or none when there is no such row. */
  async update(key: unknown, changes: Partial<New>) {
    await this.#model.update(changes, this.#withKey(key)).catch(refuse);
    return this.getById(key);
  }

  /** Whether there was such a row. */
  async delete(key: unknown): Promise<boolean> {
    return (await this.#model.destroy(this.#withKey(key))) > 0;
  }

  /** Filters name columns only; a condition could do more, such as look into related records. */
  #conditionOf(filters: object) {
    const wanted = Object.entries(filters).filter(([, value]) => (value ?? '') !== '');
    const stranger = wanted.find(([name]) => !this.#isColumn(name));
    if (stranger) throw new HttpError(400, `${this.#model.name} has no column "${stranger[0]}"`);
    return Object.fromEntries(wanted);
  }

  #matching(search: unknown) {
    const pattern = containing(search);
    return search ? { or: this.#options.searchFields.map(field => ({ [field]: pattern })) } : {};
  }

  /** Rows that are equal in the column follow their keys, so that no page repeats or skips one. */
  #orderBy(column: unknown, order: unknown) {
    const { key } = this.#model;
    const direction = String(order).toLowerCase() === 'asc' ? 'asc' : 'desc';
    const first = typeof column === 'string' && this.#isColumn(column) ? column : key;
    return { [first]: direction, [key]: direction } as const;
  }

  #included<Included extends Includes<Links>>(include: Included | undefined) {
    return (include ?? this.#options.defaultIncludes ?? {}) as Included;
  }

  /** A missing key stands for no row, never for all of them. */
  #withKey(key: unknown) {
    return { [this.#model.key]: key ?? null } as Where<Row>;
  }

  #isColumn(name: string) {
    return name === this.#model.key || Object.hasOwn(this.#model.definition.columns, name);
  }
}
