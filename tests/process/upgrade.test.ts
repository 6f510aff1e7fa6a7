/*
 * Checks that a server brings an older or flawed SQLite file up to date when it starts. A test
 * writes the old tables into a fresh `shop.sqlite`, closes its connection, runs the server as a
 * process of its own on that file, and then judges the result from the server's output and from
 * queries. Each test starts the server at least twice, to show what a repeated start does with a
 * file that has already been migrated. The helpers share `file`, which is set anew before each
 * test.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { freePort } from '../support/freePort.ts';
import { startServer } from '../support/serverProcess.ts';

let file: string;
let directory: string;
beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), 'vantiro-upgrade-'));
  file = join(directory, 'shop.sqlite');
});
afterEach(() => rmSync(directory, { recursive: true, force: true }));

/** Tables of an earlier version: fewer columns, a required payment method of sales, and foreign keys. */
const OLD_TABLES = `
  CREATE TABLE companies (company_id INTEGER PRIMARY KEY AUTOINCREMENT, name VARCHAR(255) NOT NULL, email VARCHAR(255));
  CREATE TABLE users (user_id INTEGER PRIMARY KEY AUTOINCREMENT, username VARCHAR(50) NOT NULL,
    password_hash VARCHAR(255) NOT NULL, email VARCHAR(255) UNIQUE, company_id INTEGER REFERENCES companies (company_id),
    CONSTRAINT only_name UNIQUE (username));
  CREATE TABLE roles (role_id INTEGER PRIMARY KEY AUTOINCREMENT, name VARCHAR(50) NOT NULL UNIQUE, description VARCHAR(255));
  CREATE TABLE user_roles (user_role_id INTEGER PRIMARY KEY AUTOINCREMENT, user_id INTEGER, role_id INTEGER, location_id INTEGER);
  CREATE TABLE logs (log_id INTEGER PRIMARY KEY AUTOINCREMENT, user_id INTEGER REFERENCES users (user_id) ON DELETE RESTRICT,
    action VARCHAR(255), entity_type VARCHAR(50), entity_id INTEGER, description TEXT, created_at DATETIME NOT NULL);
  CREATE TABLE \`pos_sales\` (\`sale_id\` INTEGER PRIMARY KEY AUTOINCREMENT, \`company_id\` INTEGER NOT NULL,
    \`location_id\` INTEGER NOT NULL, \`invoice_number\` VARCHAR(50) NOT NULL UNIQUE, \`cashier_id\` INTEGER NOT NULL,
    \`payment_method_id\` INTEGER NOT NULL REFERENCES \`payment_methods\` (\`payment_method_id\`) ON DELETE NO ACTION,
    \`total_amount\` DECIMAL(15, 2) NOT NULL DEFAULT 0, \`sale_date\` DATETIME NOT NULL, own_note TEXT);
  CREATE INDEX own_index ON pos_sales (LOWER(own_note));
  CREATE INDEX ix_pos_sales_total_amount ON pos_sales (total_amount);
  CREATE TABLE pos_sale_items (item_id INTEGER PRIMARY KEY AUTOINCREMENT, sale_id INTEGER NOT NULL REFERENCES pos_sales (sale_id),
    product_id INTEGER NOT NULL, quantity DECIMAL(18, 6) NOT NULL, presentation_id INTEGER);
  CREATE TABLE product_presentations (presentation_id INTEGER PRIMARY KEY AUTOINCREMENT, company_id INTEGER NOT NULL,
    product_id INTEGER NOT NULL, name VARCHAR(100) NOT NULL, equivalence_units DECIMAL(18, 6), sale_price DECIMAL(12, 2));
  CREATE TABLE categories (category_id INTEGER PRIMARY KEY AUTOINCREMENT, company_id INTEGER NOT NULL, name VARCHAR(255) NOT NULL);
  CREATE TABLE products (product_id INTEGER PRIMARY KEY AUTOINCREMENT, company_id INTEGER NOT NULL, category_id INTEGER,
    sku VARCHAR(50) UNIQUE, name VARCHAR(255) NOT NULL, unit VARCHAR(50));`;

/**
 * User 1 (ana) belongs to company 2 and user 2 (eva) to company 1, so that a mix-up of the two ids
 * shows. Roles get the ids 1 to 4 in the order given. Sale 9 is added and deleted to leave the key
 * counter of `pos_sales` at 9, while the highest sale left is 7. Item 2 names product 4, and
 * product 2 names category 5, neither of which has a row.
 */
const OLD_ROWS = `
  INSERT INTO companies (name) VALUES ('First'), ('Second');
  INSERT INTO users (username, password_hash, company_id) VALUES ('ana', 'x', 2), ('eva', 'x', 1);
  INSERT INTO roles (name) VALUES ('cashier'), ('baker'), ('driver'), ('guard');
  INSERT INTO user_roles (user_id, role_id) VALUES (1, 1), (1, 2), (1, 3), (2, 3);
  INSERT INTO logs (user_id, action, created_at) VALUES (1, 'view', '2024-01-01T10:00:00.000Z'), (NULL, 'view', '2024-01-01');
  INSERT INTO pos_sales VALUES (7, 2, 1, 'POS-1', 1, 3, 12.5, '2024-01-01 10:00:00', 'kept'), (9, 2, 1, 'POS-2', 1, 3, 1, '', '');
  DELETE FROM pos_sales WHERE sale_id = 9;
  INSERT INTO product_presentations VALUES (1, 2, 1, 'Box', 0.125, 900);
  INSERT INTO pos_sale_items VALUES (1, 7, 1, 2, 1), (2, 7, 4, 2, NULL);
  INSERT INTO categories VALUES (1, 2, 'Grains');
  INSERT INTO products VALUES (1, 2, 1, 'A-1', 'Rice', 'kg'), (2, 2, 5, NULL, 'Of a deleted category', 'kg');`;

test.for([
  { kind: 'file', phone: false },
  { kind: 'phone', phone: true },
])(
  'a $kind from an earlier version is migrated at the start, and keeps all records that it had',
  async ({ phone }) => {
    // `node:sqlite` turns foreign keys on by default. The sales refer to `payment_methods`, a
    // table that is not created here, so SQLite would refuse them with the keys on.
    const old = new DatabaseSync(file, { enableForeignKeyConstraints: false });
    old.exec(OLD_TABLES + OLD_ROWS);
    old.close();

    // Spreading `false` adds no key, so only the phone gets the last entry. Both starts use this
    // one port, so the first server must have ended before the second begins.
    const environment = {
      DB_DIALECT: 'sqlite',
      DB_STORAGE: file,
      PORT: String(await freePort()),
      ...(phone && { LUMIDORA_MOBILE_DATA_DIR: directory }),
    };
    const start = async () => {
      const server = await startServer(environment);
      await server.kill();
      return server.output();
    };
    const notice = 'Bringing the records up to date';
    expect(await start()).toContain(notice);
    // Keeps the SQL text of the tables and indexes, to compare it after the second start. Names
    // with `sqlite_` are SQLite's own, such as the automatic indexes, whose SQL is NULL.
    const afterFirst = read("SELECT name || sql AS text FROM sqlite_schema WHERE name NOT LIKE 'sqlite_%'");
    // The previous version stored plain digests, from which passwords could be guessed.
    read(`INSERT INTO completed_requests (company_id, request_id, operation, body_digest, created_at)
      VALUES (2, 'a', '/api/users', '${'a'.repeat(64)}', '2026-12-01T10:00:00.000Z')`);
    // Does not go through `start`, because the server has to keep running while the file is
    // polled.
    const second = await startServer(environment);
    // The digest may be cleared only after `startServer` has resolved, so a single read could come
    // too early. The row itself has to stay.
    await expect
      .poll(() => read('SELECT body_digest FROM completed_requests'))
      .toEqual([{ body_digest: '' }]);
    await second.kill();
    expect(second.output()).not.toContain(notice);
    expect(read("SELECT name || sql AS text FROM sqlite_schema WHERE name NOT LIKE 'sqlite_%'")).toEqual(
      afterFirst,
    );

    expect(read('SELECT is_active FROM companies')).toEqual([{ is_active: 1 }, { is_active: 1 }]);
    // Each company gets its own copies of the roles, without those that only the other company uses.
    const roles = 'admin,cashier,driver,guard,manager,user';
    // Only ana of company 2 has baker, so company 1, which sorts first, goes without it. Nobody
    // has guard, and both companies get it. Cashier is in both lists although only ana has it. The
    // second list reads `admin,baker,cashier,driver,guard,manager,user`.
    expect(
      read(`SELECT GROUP_CONCAT(name ORDER BY name) AS names FROM roles
        WHERE company_id IS NOT NULL GROUP BY company_id ORDER BY company_id`),
    ).toEqual([{ names: roles }, { names: roles.replace('cashier', 'baker,cashier') }]);
    // An entry takes the company of its user, here ana's. Without a user it stays without a
    // company.
    expect(read('SELECT company_id FROM logs ORDER BY log_id')).toEqual([
      { company_id: 2 },
      { company_id: null },
    ]);
    expect(
      read('SELECT sale_id, total_amount, payment_method_id, own_note, register_session_id FROM pos_sales'),
    ).toEqual([
      { sale_id: 7, total_amount: 12.5, payment_method_id: 3, own_note: 'kept', register_session_id: null },
    ]);
    expect(
      read("SELECT name FROM sqlite_schema WHERE name IN ('own_index', 'ix_pos_sales_total_amount')"),
    ).toEqual([{ name: 'own_index' }]);
    // Sold items now hold these values themselves. Item 1 gets them from presentation 1, and item
    // 2, which had no presentation, keeps NULL in both.
    expect(
      read('SELECT presentation_name, presentation_equivalence_units AS units FROM pos_sale_items'),
    ).toEqual([
      { presentation_name: 'Box', units: 0.125 },
      { presentation_name: null, units: null },
    ]);

    expect(read('SELECT name, category_id FROM products WHERE deleted_at IS NULL')).toEqual([
      { name: 'Rice', category_id: 1 },
      { name: 'Of a deleted category', category_id: null },
    ]);
    // Item 2 was sold as product 4, which had no row. The migration adds one, already marked as
    // deleted, with the company of the sale and a name made from the key.
    expect(read('SELECT product_id, company_id, name FROM products WHERE deleted_at IS NOT NULL')).toEqual([
      { product_id: 4, company_id: 2, name: 'Producto #4' },
    ]);
    expect(read('SELECT * FROM clients')).toEqual([]);

    const database = new DatabaseSync(file, { enableForeignKeyConstraints: false });
    const insert = database.prepare(
      "INSERT INTO pos_sales (company_id, location_id, invoice_number, cashier_id, sale_date) VALUES (2, 1, 'POS-3', 1, '')",
    );
    // Sales need no payment method any more, and the key of a deleted sale is not reused.
    expect(insert.run().lastInsertRowid).toBe(10);

    // User names are unique within a company, e-mail addresses on the whole server.
    const add = (company_id: number, username: string, email: string) => () =>
      database.exec(`INSERT INTO users (company_id, username, email, password_hash)
        VALUES (${company_id}, '${username}', '${email}', 'x')`);
    // `add` only builds a function, which `toThrow` can call; the second pair of brackets runs it
    // at once. Company 2 already has an ana, so the old key `only_name` would have refused this
    // row.
    add(1, 'ana', 'ana@shop.co')();
    expect(add(2, 'ana', 'ana2@shop.co')).toThrow(
      'UNIQUE constraint failed: users.company_id, users.username',
    );
    expect(add(2, 'ada', 'ana@shop.co')).toThrow('UNIQUE constraint failed: users.email');
    // Company 2 already has the SKU `A-1`. The old unique key on `sku` alone would make this
    // throw.
    database.exec("INSERT INTO products (company_id, sku, name) VALUES (1, 'A-1', 'Salt')");
    database.close();
  },
);

// Products 1 and 3 share company 1 and `A-1`, and are the only duplicates. Products 4 and 5 do not
// clash, as NULLs count as distinct in a unique key, and product 6 belongs to company 2.
test('a database with duplicate rows opens, the log names them, and no more can be added', async () => {
  const old = new DatabaseSync(file);
  old.exec(`CREATE TABLE products (product_id INTEGER PRIMARY KEY AUTOINCREMENT, company_id INTEGER, sku VARCHAR(100),
      name VARCHAR(255), created_at DATETIME, updated_at DATETIME);
    INSERT INTO products (company_id, sku, name) VALUES
      (1, 'A-1', 'Arroz'), (1, 'B-2', 'Pan'), (1, 'A-1', 'Panela'), (1, NULL, 'Sal'), (1, NULL, 'Té'), (2, 'A-1', 'Maíz')`);
  old.close();
  const named =
    'Only one row may have {"company_id":1,"sku":"A-1"}, but several do: product_id 1, 3 of the table "products"';
  expect(await startOnce()).toContain(named);
  expect(await startOnce()).toContain(named);

  const database = new DatabaseSync(file);
  const add = () => database.exec("INSERT INTO products (company_id, sku, name) VALUES (1, 'A-1', 'Agua')");
  // SQLite cannot build a unique index on these columns while products 1 and 3 clash, so the
  // refusal has to come about in another way, yet with the message that the index would give.
  expect(add).toThrow('UNIQUE constraint failed: products.company_id, products.sku');
  // Ends the only clash, so that the next start can create the real index, whose text is checked
  // below.
  database.exec("UPDATE products SET sku = 'C-3' WHERE product_id = 3");
  database.close();
  expect(await startOnce()).not.toContain('Only one row');
  expect(read("SELECT sql FROM sqlite_schema WHERE name = 'ux_products_company_id_sku'")).toEqual([
    { sql: 'CREATE UNIQUE INDEX `ux_products_company_id_sku` ON `products` (`company_id`, `sku`)' },
  ]);
});

/** Without unique keys. Company 1 uses both roles named baker, and each company one of those named driver. */
const REPEATED_ROLES = `
  CREATE TABLE companies (company_id INTEGER PRIMARY KEY, name VARCHAR(255));
  CREATE TABLE users (user_id INTEGER PRIMARY KEY, username VARCHAR(50), password_hash VARCHAR(255), company_id INTEGER);
  CREATE TABLE roles (role_id INTEGER PRIMARY KEY, name VARCHAR(50), description VARCHAR(255));
  CREATE TABLE user_roles (user_role_id INTEGER PRIMARY KEY, user_id INTEGER, role_id INTEGER, location_id INTEGER);
  CREATE TABLE permissions (permission_id INTEGER PRIMARY KEY, name VARCHAR(120), created_at DATETIME, updated_at DATETIME);
  CREATE TABLE role_permissions (role_permission_id INTEGER PRIMARY KEY, role_id INTEGER, permission_id INTEGER,
    created_at DATETIME DEFAULT '2024-01-01', updated_at DATETIME DEFAULT '2024-01-01');
  INSERT INTO companies VALUES (1, 'First'), (2, 'Second');
  INSERT INTO users VALUES (1, 'ana', 'x', 1), (2, 'eva', 'x', 1), (3, 'leo', 'x', 2);
  INSERT INTO roles (role_id, name) VALUES (1, 'baker'), (2, 'baker'), (3, 'driver'), (4, 'driver');
  INSERT INTO user_roles (user_id, role_id) VALUES (1, 1), (2, 2), (2, 3), (3, 4);
  INSERT INTO permissions (permission_id, name) VALUES (1, 'products.read'), (2, 'clients.read'), (3, 'clients.read');
  INSERT INTO role_permissions (role_id, permission_id) VALUES (1, 1), (1, 1), (2, 1), (2, 2), (3, 1), (4, 3), (4, 3);`;

// Roles 3 and 4 are both named driver: one may read products, the other clients, so only a merge
// gives both permissions to each company's driver. Users 1 and 2 start with different roles named
// baker, and the last query must find the baker of company 1 for both of them, through
// `stands_for`.
test('a database with duplicate roles and permissions opens, and each role gets the permissions of its duplicates', async () => {
  const old = new DatabaseSync(file);
  old.exec(REPEATED_ROLES);
  old.close();
  for (const _start of ['first', 'second']) {
    await startOnce();
    // Grouping by `role_id` rather than by name makes a second baker or driver of a company show
    // up as an extra row. `DISTINCT` is needed in case a role still has the same permission twice,
    // as role 1 had at first.
    expect(
      read(`SELECT company_id, roles.name, GROUP_CONCAT(DISTINCT permissions.name ORDER BY permissions.name) AS allowed
        FROM roles JOIN role_permissions USING (role_id) JOIN permissions USING (permission_id)
        WHERE roles.name IN ('baker', 'driver') AND company_id IS NOT NULL GROUP BY company_id, roles.role_id
        ORDER BY company_id, roles.name`),
    ).toEqual(
      [1, 2].flatMap(company_id =>
        ['baker', 'driver'].map(name => ({ company_id, name, allowed: 'clients.read,products.read' })),
      ),
    );
    // The company's own roles stand for those that the users have.
    expect(
      read(`SELECT user_id, own.name FROM user_roles JOIN users USING (user_id)
        JOIN roles AS own ON own.company_id = users.company_id AND own.stands_for = user_roles.role_id
        ORDER BY user_role_id`),
    ).toEqual([
      { user_id: 1, name: 'baker' },
      { user_id: 2, name: 'baker' },
      { user_id: 2, name: 'driver' },
      { user_id: 3, name: 'driver' },
    ]);
  }
});

/** Starts a server on the file, ends it, and returns its output. */
async function startOnce() {
  const server = await startServer({
    DB_DIALECT: 'sqlite',
    DB_STORAGE: file,
    PORT: String(await freePort()),
  });
  await server.kill();
  return server.output();
}

/**
 * Opens a connection of its own for each call, so it also works while a server is running. `all`
 * executes statements that return no rows too, which the first test uses for an `INSERT`. The rows
 * come with a null prototype, and the spread makes ordinary objects of them.
 */
function read(sql: string) {
  const database = new DatabaseSync(file);
  const rows = database.prepare(sql).all();
  database.close();
  return rows.map(row => ({ ...row }));
}
