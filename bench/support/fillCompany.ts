// Must be the first import: it records where Express mounts the routes.
import { routesOf } from '../../tests/support/routes.ts';

const { app } = await import('../../server/app.ts');
const { db } = await import('../../server/lib/database.ts');
const { MAX_TEXT_BYTES, NOW } = await import('../../server/lib/model/column.ts');
const { toStored } = await import('../../server/lib/model/values.ts');
const modelRegistry = await import('../../server/model/index.ts');
const { learnForms } = await import('./learnForms.ts');

type AnyModel = import('../../server/lib/model/model.ts').AnyModel;
type Column = AnyModel['definition']['columns'][string];

// Fills all tables of a company with thousands of rows, and prints the requests that its owner can send:
// node bench/support/fillCompany.ts company_id "Bearer …"
const company = Number(process.argv[2]);
const authorization = String(process.argv[3]);
const ROWS = 2000;
/** Every tenth row has texts of the maximum length. */
const LONG_TEXT_INTERVAL = 10;
const BATCH_SIZE = 50;

/** Tables without a company. */
const SHARED_TABLES = ['companies', 'permissions'];
const models = Object.values<AnyModel>(modelRegistry).filter(({ table }) => !SHARED_TABLES.includes(table));

/** Key of the first new row, by model name and by key column. The rows of all tables refer to each other in order. */
const firstKeys = new Map<string, number>();
for (const { name, table, key } of models) {
  const [newest] = await db.selectArrays(`SELECT MAX(${key}) FROM ${table}`);
  firstKeys.set(name, Number(newest?.[0]) + 1);
  firstKeys.set(key, Number(newest?.[0]) + 1);
}

for (const model of models) await db.transaction(() => fill(model));
// Updates the table statistics for the query planner.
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
const forms = await learnForms(app, changes, formValueOf, authorization);
console.log(
  JSON.stringify({ readings, changes: changes.map((route, index) => ({ ...route, form: forms[index] })) }),
);
await db.close();

/** Value for a form field that is named like a column. Null if the tables' values for it differ. */
function formValueOf(name: string, row: number) {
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
  return words.size > 1 ? null : columnValueOf(name, column, row);
}

async function fill({ name, table, key, definition }: AnyModel) {
  const columns = Object.entries(definition.columns);
  const names = [key, ...columns.map(([name]) => `\`${name}\``)];
  const row = `(${names.map(() => '?').join(', ')})`;
  for (let from = 0; from < ROWS; from += BATCH_SIZE) {
    const rows = Array.from({ length: BATCH_SIZE }, (_, index) => [
      Number(firstKeys.get(name)) + from + index,
      ...columns.map(([name, column]) => columnValueOf(name, column, from + index)),
    ]);
    // Some tables allow only one row per company.
    await db.run(
      `INSERT INTO ${table} (${names.join(', ')}) VALUES ${rows.map(() => row).join(', ')} ${db.sql.onClash([key], [])}`,
      rows.flat(),
    );
  }
}

function columnValueOf(name: string, column: Column, row: number) {
  const { type, details } = column;
  const parent = firstKeys.get(details.reference?.model ?? name);
  if (name === 'company_id') return company;
  // All rows refer to the same location.
  if (parent !== undefined) return details.reference?.model === 'Location' ? parent : parent + row;
  if (details.stored) return null;
  if (name === 'quantity') return 1000;
  if (type.kind === 'longText') return 'x'.repeat(row % LONG_TEXT_INTERVAL ? 10 : MAX_TEXT_BYTES);
  if (type.kind === 'json') return '[]';
  if (details.default !== undefined && details.default !== NOW) {
    return toStored(column, details.default, db.dialect);
  }
  if (type.kind === 'dateTime') return details.isNullable ? null : '2026-12-01 12:00:00';
  if (type.kind === 'date') return '2026-12-01';
  if (type.kind === 'text') return `${company}-${row}`.slice(0, type.length);
  return type.kind === 'enumeration' ? String(type.words[0]) : 1;
}
