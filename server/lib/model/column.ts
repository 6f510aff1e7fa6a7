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
  message: (column: string) => string;
}

/** `cascade`: this row goes with the row that it points at. `keep`: that row stays for this one, which shows its name. */
type ReferenceRule = 'cascade' | 'keep';

interface Details {
  isNullable: boolean;
  /** Left out of the JSON form of a record. */
  isHidden: boolean;
  default?: unknown;
  /** The table whose key the column holds, and what becomes of the two when the row that it points at is deleted. */
  reference?: { table: string; rule: ReferenceRule | undefined };
  rules: readonly Rule[];
  /** What is said of a value that is longer than the column takes. */
  tooLong: (column: string) => string;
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
  tooLong: column => `${column} is too long`,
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

  /** Documentation for the reader, unless there is a rule. */
  references(table: string, rule?: ReferenceRule): Column<Value, IsOptional> {
    return this.#with({ reference: { table, rule } });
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

  rule(test: (value: NonNullable<Value>) => boolean, message: string | ((column: string) => string)) {
    const rule: Rule = { test, message: typeof message === 'string' ? () => message : message };
    return this.#with<Value, IsOptional>({ rules: [...this.details.rules, rule] });
  }

  notEmpty(message?: string) {
    return this.rule(value => value !== '', message ?? (column => `${column} cannot be empty`));
  }

  length(least: number, most: number, message?: string) {
    const hasLength = (value: unknown) => {
      const text = String(value);
      return isLonger(text, least - 1) && !isLonger(text, most);
    };
    const tooLong = (column: string) =>
      message ?? `${column} must have between ${least} and ${most} characters`;
    return this.rule(hasLength, tooLong).#with<Value, IsOptional>({ tooLong });
  }

  email() {
    return this.rule(
      value => isEmail(String(value)),
      column => `${column} must be an e-mail address`,
    );
  }

  whole(message: string) {
    return this.rule(value => Number.isInteger(value), message);
  }

  min(least: number, message?: string) {
    return this.rule(
      value => Number(value) >= least,
      message ?? (column => `${column} must be at least ${least}`),
    );
  }

  max(most: number) {
    return this.rule(
      value => Number(value) <= most,
      column => `${column} must be at most ${most}`,
    );
  }

  /** A text that is one of a few words. */
  only<const Word extends string>(...words: Word[]): Column<Word, IsOptional> {
    return this.#with<Word, IsOptional>({ rules: [...this.details.rules, isOneOf(words)] });
  }

  #with<NewValue, NewOptional extends boolean>(details: Partial<Details>) {
    return new Column<NewValue, NewOptional>(this.type, { ...this.details, ...details });
  }
}

function isOneOf(words: readonly string[]): Rule {
  return {
    test: (value: string) => words.includes(value),
    message: column => `${column} must be one of: ${words.join(', ')}`,
  };
}
