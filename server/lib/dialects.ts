import type { ColumnType } from './model/column.ts';

/** Foreign key with cascading delete. The referenced key in the parent table has the same name. */
export interface Cascade {
  table: string;
  column: string;
  parent: string;
}

/** The differences between the SQL of SQLite and MySQL. */
export interface Dialect {
  name: 'sqlite' | 'mysql';
  /** SQL type of a column. */
  columnType(type: ColumnType): string;
  /** Definition of an auto-increment primary key, whose values are never reused. */
  keyColumn: string;
  tableOptions: string;
  defaultText(text: string, type: ColumnType): string;
  /** Cascading delete as a constraint in the table definition. */
  cascade(cascade: Cascade): string[];
  /** Cascading delete as triggers, created after the table. */
  cascadeTrigger(cascade: Cascade): string[];
  /** LIKE condition that ignores case and accents. */
  isLike(text: string, pattern: string): string;
  /** Comparison of two texts that ignores case and accents. */
  isSameText(text: string, other: string): string;
  /** Expression for natural sort order: ignores case and accents, and puts "Caja 2" before "Caja 10". */
  sortText(text: string): string;
  /** JOIN that forces the written join order on the query planner. */
  thenJoin: string;
  /** Index hint after a table name, for cases where the query planner would choose another index. */
  byIndex(name: string): string;
  /** End of a SELECT that locks its rows until the transaction ends. */
  rowLock: string;
  /** End of a SELECT with a shared lock: other transactions can hold one, too, but not change the rows. */
  sharedLock: string;
  /** End of an INSERT that updates columns if the unique key exists already; without columns it skips the row. */
  onClash(uniqueColumns: readonly string[], changed: readonly string[]): string;
}

const quoted = (text: string) => `'${text.replaceAll("'", "''")}'`;

/**
 * `plain_text` and `sort_text` are functions of the server, because SQLite ignores case only for ASCII letters. Pure ASCII
 * texts skip `plain_text`, which would take longer than the rest of a search.
 */
const withoutAccentsSql = (text: string) =>
  `CASE WHEN LENGTH(CAST(${text} AS BLOB)) > LENGTH(${text}) THEN plain_text(${text}) ELSE ${text} END`;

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
  // Foreign keys cannot be enabled: databases of earlier versions contain many that must not be enforced.
  cascade: () => [],
  cascadeTrigger: ({ table, column, parent }) => [
    `CREATE TRIGGER IF NOT EXISTS ${table}_follow_${parent} AFTER DELETE ON ${parent}
     BEGIN DELETE FROM ${table} WHERE ${column} = OLD.${column}; END`,
  ],
  isLike: (text, pattern) => `${withoutAccentsSql(text)} LIKE plain_text(${pattern})`,
  isSameText: (text, other) => `${withoutAccentsSql(text)} = plain_text(${other}) COLLATE NOCASE`,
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
  // Binary collation, so that comparisons are exact as on SQLite. Searches use another collation.
  tableOptions: 'ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin',
  // Long texts accept only expressions as defaults, no literals.
  defaultText: (text, { kind }) =>
    kind === 'longText' || kind === 'json' ? `(${quoted(text)})` : quoted(text),
  cascade: ({ column, parent }) => [
    `FOREIGN KEY (${column}) REFERENCES ${parent} (${column}) ON DELETE CASCADE`,
  ],
  cascadeTrigger: () => [],
  isLike: (text, pattern) => `${text} COLLATE utf8mb4_general_ci LIKE ${pattern}`,
  isSameText: (text, other) => `${text} COLLATE utf8mb4_general_ci = ${other}`,
  // Pads the first number with zeros, so that 2 comes before 10. Texts without a number stay unchanged.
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
