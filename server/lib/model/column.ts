import { isEmail } from '../../../shared/email.ts';
import { isLonger } from '../../utils/names.ts';
import type { SqlValue } from '../session.ts';

export type ColumnType =
  | { kind: 'integer' | 'longText' | 'boolean' | 'dateTime' | 'date' }
  | { kind: 'text' | 'json'; length: number }
  | { kind: 'decimal'; precision: number; scale: number }
  | { kind: 'enumeration'; words: readonly string[] };

/** As many bytes as MySQL keeps of a long text. No column takes a longer text from people. */
export const LONGEST_TEXT = 65_535;

/** The business time at which a row is stored. */
export const NOW = Symbol('now');

interface Rule {
  test: (value: never) => boolean;
  /** What is said of other values; "{column}" stands for the name of the column. */
  message: string;
}

/** `cascade`: this row goes with the row that it points at. `keep`: that row stays for this one, which shows its name. */
type ReferenceRule = 'cascade' | 'keep';

interface Details {
  isNullable: boolean;
  /** Left out of the JSON form of a record. */
  isHidden: boolean;
  default?: unknown;
  /** The model whose key the column holds, and what becomes of the two when the row that it points at is deleted. */
  reference?: { model: string; rule: ReferenceRule | undefined };
  /** Under which name that row is found, where the column does not tell. */
  alias?: string;
  rules: readonly Rule[];
  /** What is said of a value that is longer than the column takes. */
  tooLong: string;
  /** Whether the column keeps the beginning of a text that is too long for it. */
  isCut: boolean;
  /** Changes the value of a record that is saved. */
  beforeSave?: (value: never) => unknown;
  /** How the value is written down in the database, and read again. */
  stored?: { write: (value: never) => SqlValue; read: (value: never) => unknown };
}

const PLAIN: Details = {
  isNullable: false,
  isHidden: false,
  rules: [],
  tooLong: '{column} is too long',
  isCut: false,
};

/** One column: its type, its rules, and what TypeScript knows of its values. */
export class Column<Value = unknown, IsOptional extends boolean = boolean> {
  declare readonly value: Value;
  declare readonly isOptional: IsOptional;
  readonly type: ColumnType;
  readonly details: Details;

  constructor(type: ColumnType, details: Details = PLAIN) {
    this.type = type;
    this.details = details;
  }

  /** How to read stored values back; none when they are read as they are. */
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

  /** The column as it can be added to a table that has rows: they have no value for it. */
  withoutDefault(): Column<Value | null, true> {
    return this.#with({ isNullable: true, default: undefined });
  }

  /** Call it last: the column leads to the row whose key it holds, `user_id` to `user`. */
  references<const Name extends string>(
    model: Name,
    rule?: ReferenceRule,
  ): Referring<Value, IsOptional, Name> {
    return this.#with({ reference: { model, rule } }) as Referring<Value, IsOptional, Name>;
  }

  /** Gives that row another name. */
  as<Name extends string, const Alias extends string>(
    this: Referring<Value, IsOptional, Name>,
    alias: Alias,
  ): Referring<Value, IsOptional, Name, Alias> {
    return this.#with({ alias }) as Referring<Value, IsOptional, Name, Alias>;
  }

  hidden(): Column<Value, IsOptional> {
    return this.#with({ isHidden: true });
  }

  /** For what the server notes of its work, which must not fail because there was much to say. */
  cut(): Column<Value, IsOptional> {
    return this.#with({ isCut: true });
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

  /** A text that is one of a few words. */
  only<const Word extends string>(...words: Word[]): Column<Word, IsOptional> {
    const isOneOfThem = (value: unknown) => words.includes(value as Word);
    return this.rule(isOneOfThem, `{column} must be one of: ${words.join(', ')}`).#with({});
  }

  #with<NewValue, NewOptional extends boolean>(details: Partial<Details>) {
    return new Column<NewValue, NewOptional>(this.type, { ...this.details, ...details });
  }
}

/** What TypeScript knows of the row whose key a column holds. */
export interface Leading<Model, Alias> {
  readonly leadsTo: { model: Model; alias: Alias };
}

type Referring<Value, IsOptional extends boolean, Model, Alias = undefined> = Column<Value, IsOptional> &
  Leading<Model, Alias>;
