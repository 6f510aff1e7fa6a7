// First: it notes where Express mounts the routes.
import { routesOf } from '../../tests/support/routes.ts';

const { app } = await import('../../server/app.ts');
const { db } = await import('../../server/lib/database.ts');
const { LONGEST_TEXT, NOW } = await import('../../server/lib/model/column.ts');
const { toStored } = await import('../../server/lib/model/values.ts');
const modelRegistry = await import('../../server/model/index.ts');
const { learnForms } = await import('./wantedForms.ts');

type AnyModel = import('../../server/lib/model/model.ts').AnyModel;
type Column = AnyModel['definition']['columns'][string];

// Gives a company thousands of everything that can be stored, and prints what its owner can ask for:
// node bench/support/fillCompany.ts company_id "Bearer …"
const company = Number(process.argv[2]);
const authorization = String(process.argv[3]);
const ROWS = 2000;
/** Of so many rows, one has the longest texts. */
const ONE_OF = 10;
const ROWS_AT_ONCE = 50;

/** What all companies share belongs to none. */
const SHARED = ['companies', 'permissions'];
const models = Object.values<AnyModel>(modelRegistry).filter(({ table }) => !SHARED.includes(table));

/** The key of the first new row of each table. The rows of all tables belong together one by one. */
const firstKeys = new Map<string, number>();
for (const { name, table, key } of models) {
  const [newest] = await db.lists(`SELECT MAX(${key}) FROM ${table}`);
  firstKeys.set(name, Number(newest?.[0]) + 1);
  firstKeys.set(key, Number(newest?.[0]) + 1);
}

for (const model of models) await db.transaction(() => fill(model));
// The engine has to know how much there is by now.
if (db.dialect === 'sqlite') await db.run('ANALYZE');

const columns = Map.groupBy(
  models.flatMap(({ definition }) => Object.entries(definition.columns)),
  ([name]) => name,
);
const key = Math.max(...firstKeys.values()) + 1;
const routes = routesOf(app.router)
  .filter(({ path }) => path.startsWith('/api/'))
  .map(({ method, path }) => ({
    method,
    path: path.replace(':company_id', String(company)).replaceAll(/:\w+/g, String(key)),
  }));
const readings = routes.filter(({ method }) => method === 'GET');
const changes = routes.filter(({ method }) => method !== 'GET');
const forms = await learnForms(app, changes, wordOf, authorization);
console.log(
  JSON.stringify({ readings, changes: changes.map((route, index) => ({ ...route, form: forms[index] })) }),
);
await db.close();

/** What a form says under the name of a column; where tables differ in their words, nothing. */
function wordOf(name: string, row: number) {
  const firstKey = firstKeys.get(name);
  if (firstKey !== undefined) return firstKey + row;
  const [[, column] = []] = columns.get(name) ?? [];
  if (!column || column.type.kind === 'json') return undefined;
  if (name.includes('email')) return `form-${row}@shop.co`;
  if (column.type.kind === 'longText') return 'x'.repeat(200);
  if (column.type.kind === 'decimal') return 1;
  if (column.type.kind === 'text' && column.details.default === undefined) return `form ${row}`;
  const words = new Set(
    columns.get(name)?.map(([, { type }]) => type.kind === 'enumeration' && type.words[0]),
  );
  return words.size > 1 ? null : contentOf(name, column, row);
}

async function fill({ name, table, key, definition }: AnyModel) {
  const columns = Object.entries(definition.columns);
  const names = [key, ...columns.map(([name]) => `\`${name}\``)];
  const row = `(${names.map(() => '?').join(', ')})`;
  for (let from = 0; from < ROWS; from += ROWS_AT_ONCE) {
    const rows = Array.from({ length: ROWS_AT_ONCE }, (_, index) => [
      Number(firstKeys.get(name)) + from + index,
      ...columns.map(([name, column]) => contentOf(name, column, from + index)),
    ]);
    // Some tables keep one row for each company.
    await db.run(
      `INSERT INTO ${table} (${names.join(', ')}) VALUES ${rows.map(() => row).join(', ')} ${db.sql.onClash([key], [])}`,
      rows.flat(),
    );
  }
}

function contentOf(name: string, column: Column, row: number) {
  const { type, details } = column;
  const parent = firstKeys.get(details.reference?.model ?? name);
  if (name === 'company_id') return company;
  // Everything lies at one place.
  if (parent !== undefined) return details.reference?.model === 'Location' ? parent : parent + row;
  if (details.stored) return null;
  if (name === 'quantity') return 1000;
  if (type.kind === 'longText') return 'x'.repeat(row % ONE_OF ? 10 : LONGEST_TEXT);
  if (type.kind === 'json') return '[]';
  if (details.default !== undefined && details.default !== NOW) {
    return toStored(column, details.default, db.dialect);
  }
  if (type.kind === 'dateTime') return details.isNullable ? null : '2026-12-01 12:00:00';
  if (type.kind === 'date') return '2026-12-01';
  if (type.kind === 'text') return `${company}-${row}`.slice(0, type.length);
  return type.kind === 'enumeration' ? String(type.words[0]) : 1;
}
