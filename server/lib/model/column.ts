import { isEmail } from '../../../shared/email.ts';
import { isLonger } from '../../utils/text.ts';
import type { SqlValue } from '../driver.ts';

export type ColumnType =
  | { kind: 'integer' | 'longText' | 'boolean' | 'dateTime' | 'date' }
  | { kind: 'text' | 'json'; length: number }
  | { kind: 'decimal'; precision: number; scale: number }
  | { kind: 'enumeration'; words: readonly string[] };

/** Size limit of the MySQL type TEXT, and of every text that users enter. */
export const MAX_TEXT_BYTES = 65_535;

/** Default value: the business time at which the row is stored. */
export const NOW = Symbol('now');

interface Rule {
  test: (value: never) => boolean;
  /** Error message for other values; "{column}" stands for the name of the column. */
  message: string;
}

/** `cascade`: deletes this row with the referenced one. `keep`: only soft-deletes the referenced row. */
type ReferenceRule = 'cascade' | 'keep';

interface Details {
  isNullable: boolean;
  /** Left out of the JSON form of a record. */
  isHidden: boolean;
  default?: unknown;
  /** Foreign key: the referenced model, and the rule for deleting its row. */
  reference?: { model: string; rule: ReferenceRule | undefined };
  /** Name of the relation, if it differs from the one derived from the column name. */
  alias?: string;
  rules: readonly Rule[];
  /** Error message for a value that is too long for the column. */
  tooLong: string;
  /** True if a text that is too long is truncated instead of refused. */
  isTruncated: boolean;
  /** Hook that changes the value before a record is saved. */
  beforeSave?: (value: never) => unknown;
  /** Conversion to the stored form and back, such as encryption. */
  stored?: { write: (value: never) => SqlValue; read: (value: never) => unknown };
}

const PLAIN: Details = {
  isNullable: false,
  isHidden: false,
  rules: [],
  tooLong: '{column} is too long',
  isTruncated: false,
};

/** Column definition: type, validation rules, and the TypeScript type of its values. */
export class Column<Value = unknown, IsOptional extends boolean = boolean> {
  declare readonly value: Value;
  declare readonly isOptional: IsOptional;
  readonly type: ColumnType;
  readonly details: Details;

  constructor(type: ColumnType, details: Details = PLAIN) {
    this.type = type;
    this.details = details;
  }

  /** Converts stored values back; undefined if they need no conversion. */
  get reader(): ((value: never) => unknown) | undefined {
    if (this.details.stored) return this.details.stored.read;
    if (this.type.kind === 'json') return (value: unknown) => JSON.parse(String(value));
    return this.type.kind === 'boolean' ? Boolean : undefined;
  }

  nullable(): Column<Value | null, true> {
    return this.#with({ isNullable: true });
  }

  default(value: Value | typeof NOW): Column<Value, true> {
    return this.#with({ default: value });
  }

  /** Variant for adding the column to a table with rows: nullable, because they have no value for it. */
  withoutDefault(): Column<Value | null, true> {
    return this.#with({ isNullable: true, default: undefined });
  }

  /** Foreign key, which also adds a relation: `user_id` adds `user`. Call it last, only `as` may follow. */
  references<const Name extends string>(
    model: Name,
    rule?: ReferenceRule,
  ): ReferenceColumn<Value, IsOptional, Name> {
    return this.#with({ reference: { model, rule } }) as ReferenceColumn<Value, IsOptional, Name>;
  }

  /** Gives the relation of a foreign key another name. */
  as<Name extends string, const Alias extends string>(
    this: ReferenceColumn<Value, IsOptional, Name>,
    alias: Alias,
  ): ReferenceColumn<Value, IsOptional, Name, Alias> {
    return this.#with({ alias }) as ReferenceColumn<Value, IsOptional, Name, Alias>;
  }

  hidden(): Column<Value, IsOptional> {
    return this.#with({ isHidden: true });
  }

  /** Truncates texts that are too long. For logs of the server, which must not fail because of their length. */
  truncated(): Column<Value, IsOptional> {
    return this.#with({ isTruncated: true });
  }

  beforeSave(change: (value: NonNullable<Value>) => unknown): Column<Value, IsOptional> {
    return this.#with({ beforeSave: change });
  }

  storedAs(stored: { write: (value: NonNullable<Value>) => SqlValue; read: (value: never) => unknown }) {
    return this.#with<Value, IsOptional>({ stored });
  }

  rule(test: (value: NonNullable<Value>) => boolean, message: string) {
    return this.#with<Value, IsOptional>({ rules: [...this.details.rules, { test, message }] });
  }

  notEmpty(message = '{column} cannot be empty') {
    return this.rule(value => value !== '', message);
  }

  length(
    least: number,
    most: number,
    tooLong = `{column} must have between ${least} and ${most} characters`,
  ) {
    const hasLength = (value: unknown) => {
      const text = String(value);
      return isLonger(text, least - 1) && !isLonger(text, most);
    };
    return this.rule(hasLength, tooLong).#with<Value, IsOptional>({ tooLong });
  }

  email() {
    return this.rule(value => isEmail(String(value)), '{column} must be an e-mail address');
  }

  min(least: number, message = `{column} must be at least ${least}`) {
    return this.rule(value => Number(value) >= least, message);
  }

  max(most: number) {
    return this.rule(value => Number(value) <= most, `{column} must be at most ${most}`);
  }

  /** Restricts a text to the given words. */
  only<const Word extends string>(...words: Word[]): Column<Word, IsOptional> {
    const isAllowed = (value: unknown) => words.includes(value as Word);
    return this.rule(isAllowed, `{column} must be one of: ${words.join(', ')}`).#with({});
  }

  #with<NewValue, NewOptional extends boolean>(details: Partial<Details>) {
    return new Column<NewValue, NewOptional>(this.type, { ...this.details, ...details });
  }
}

/** Type-level information about the row that a foreign key refers to. */
export interface ForeignKey<Model, Alias> {
  readonly leadsTo: { model: Model; alias: Alias };
}

type ReferenceColumn<Value, IsOptional extends boolean, Model, Alias = undefined> = Column<
  Value,
  IsOptional
> &
  ForeignKey<Model, Alias>;
