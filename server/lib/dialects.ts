import type { ColumnType } from './model/column.ts';

/** A column whose rows go with the row of the parent table that they point at, by a key of the same name. */
export interface Cascade {
  table: string;
  column: string;
  parent: string;
}

/** The few places where the databases do not speak the same SQL. */
export interface Dialect {
  name: 'sqlite' | 'mysql';
  /** The type of a column that holds such values. */
  columnType(type: ColumnType): string;
  /** The key that the database gives to each new row, and never again. */
  keyColumn: string;
  tableOptions: string;
  defaultText(text: string, type: ColumnType): string;
  /** How a table definition says that rows go with their parent, */
  cascade(cascade: Cascade): string[];
  /** and what has to be run for it. */
  cascadeTrigger(cascade: Cascade): string[];
  /** Whether a text matches a pattern of LIKE, whatever the capitals and accents of both. */
  isLike(text: string, pattern: string): string;
  /** A text as people sort names, whatever its capitals and accents. */
  sortText(text: string): string;
  /** Joins a table to those before it, whose rows are read first, whatever the engine thinks of it. */
  thenJoin: string;
  /** Behind a table: reads it by this index, where the engine would choose another one. */
  byIndex(name: string): string;
  /** The end of a SELECT that keeps others from changing its rows until the transaction ends. */
  rowLock: string;
  /** The same, but others may use the rows meanwhile, with a lock like this one. */
  sharedLock: string;
  /** The end of an INSERT that changes some columns of the row that already holds its unique key. */
  onClash(uniqueColumns: readonly string[], changed: readonly string[]): string;
}

const quoted = (text: string) => `'${text.replaceAll("'", "''")}'`;

export const sqlite: Dialect = {
  name: 'sqlite',
  columnType(type) {
    if (type.kind === 'boolean') return 'INTEGER';
    if (type.kind === 'enumeration') return 'TEXT';
    return commonType(type);
  },
  keyColumn: 'INTEGER PRIMARY KEY AUTOINCREMENT',
  tableOptions: '',
  defaultText: quoted,
  // Not by foreign keys: files of earlier versions hold many more of them, which nothing may enforce.
  cascade: () => [],
  cascadeTrigger: ({ table, column, parent }) => [
    `CREATE TRIGGER IF NOT EXISTS ${table}_follow_${parent} AFTER DELETE ON ${parent}
     BEGIN DELETE FROM ${table} WHERE ${column} = OLD.${column}; END`,
  ],
  // Both functions are the server's own: the engine knows the letters of English alone.
  // Texts whose letters are all one byte long need no folding, which would take longer than the rest of a search.
  isLike: (text, pattern) =>
    `CASE WHEN LENGTH(CAST(${text} AS BLOB)) > LENGTH(${text}) THEN plain_text(${text}) ELSE ${text} END
     LIKE plain_text(${pattern})`,
  sortText: text => `sort_text(${text})`,
  thenJoin: 'CROSS JOIN',
  byIndex: name => `INDEXED BY ${name}`,
  rowLock: '',
  sharedLock: '',
  onClash(_uniqueColumns, changed) {
    if (changed.length === 0) return 'ON CONFLICT DO NOTHING';
    const updates = changed.map(column => `\`${column}\` = excluded.\`${column}\``);
    return `ON CONFLICT DO UPDATE SET ${updates.join(', ')}`;
  },
};

export const mysql: Dialect = {
  name: 'mysql',
  columnType(type) {
    if (type.kind === 'enumeration') return `ENUM(${type.words.map(quoted).join(', ')})`;
    return commonType(type);
  },
  keyColumn: 'INTEGER NOT NULL PRIMARY KEY AUTO_INCREMENT',
  // Texts are equal when they are the same, as on SQLite; a search is free to be kinder.
  tableOptions: 'ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin',
  // Long texts take no plain value as their default, only an expression.
  defaultText: (text, { kind }) =>
    kind === 'longText' || kind === 'json' ? `(${quoted(text)})` : quoted(text),
  cascade: ({ column, parent }) => [
    `FOREIGN KEY (${column}) REFERENCES ${parent} (${column}) ON DELETE CASCADE`,
  ],
  cascadeTrigger: () => [],
  isLike: (text, pattern) => `${text} COLLATE utf8mb4_general_ci LIKE ${pattern}`,
  // The first number gets zeros before it, so that 2 comes before 10. Without one, the text stays as it is.
  sortText: text =>
    `INSERT(${text}, REGEXP_INSTR(${text}, '[0-9]'), 0,
       REPEAT('0', 12 - CHAR_LENGTH(REGEXP_SUBSTR(${text}, '[0-9]+')))) COLLATE utf8mb4_spanish_ci`,
  thenJoin: 'STRAIGHT_JOIN',
  byIndex: name => `FORCE INDEX (${name})`,
  rowLock: ' FOR UPDATE',
  sharedLock: ' LOCK IN SHARE MODE',
  onClash(uniqueColumns, changed) {
    const updates = changed.map(column => `\`${column}\` = VALUES(\`${column}\`)`);
    const [first] = uniqueColumns;
    return `ON DUPLICATE KEY UPDATE ${updates.join(', ') || `\`${first}\` = \`${first}\``}`;
  },
};

function commonType(type: ColumnType): string {
  switch (type.kind) {
    case 'text':
      return `VARCHAR(${type.length})`;
    case 'longText':
      return 'TEXT';
    case 'decimal':
      return `DECIMAL(${type.precision}, ${type.scale})`;
    case 'dateTime':
      return 'DATETIME';
    default:
      return type.kind.toUpperCase();
  }
}
