import type { DatabaseSync } from 'node:sqlite';

const SALES = 1_000_000;
const CLIENTS = 5000;
const QUOTATIONS = 2000;
const DAYS = 730;
const FIRST_DAY = '2024-12-23';
/** Days of a cash cycle. */
const DAYS_PER_CYCLE = 30;

const numbersSql = (last: number) =>
  `WITH RECURSIVE numbers (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < ${last})`;
/** SQL for a deterministic pseudo-random number from 0 to 1. */
const pseudoRandomSql = (number: string) => `((${number}) * 2654435761 % 4294967296 / 4294967296.0)`;
const timeOnDaySql = (day: string, time: string) => `datetime('${FIRST_DAY} ${time}', (${day}) || ' days')`;

/** SQL for the day of a sale, from 0, and for its time as a fraction of the day. */
const DAY_SQL = `(number - 1) * ${DAYS} / ${SALES}`;
const TIME_OF_DAY_SQL = `((number - 1) * ${DAYS} % ${SALES} / ${SALES}.0)`;
const FIRST_SALE_OF_DAY_SQL = `((${DAY_SQL}) * ${SALES} + ${DAYS - 1}) / ${DAYS} + 1`;

/** SQL by table, in the order of their dependencies. */
const STEPS = {
  pos_register_sessions: `
    ${numbersSql(DAYS)}
    INSERT INTO pos_register_sessions (company_id, terminal_id, location_id, user_id, closed_by, status, opened_at, closed_at,
      created_at, updated_at)
    SELECT 1, terminal_id, location_id, 1, CASE WHEN number < ${DAYS} THEN 1 END, CASE WHEN number < ${DAYS} THEN 'CLOSED' ELSE 'OPEN' END,
      ${timeOnDaySql('number - 1', '07:45:00')}, CASE WHEN number < ${DAYS} THEN ${timeOnDaySql('number - 1', '21:30:00')} END,
      ${timeOnDaySql('number - 1', '07:45:00')}, ${timeOnDaySql('number - 1', '21:30:00')}
    FROM numbers CROSS JOIN pos_terminals`,

  pos_register_session_methods: `
    INSERT INTO pos_register_session_methods (session_id, register_id, payment_method_id, opening_amount, expected_amount,
      register_name, created_at, updated_at)
    SELECT session_id, register_id, payment_method_id, 0, 0, register_name, sessions.created_at, sessions.updated_at
    FROM pos_register_sessions AS sessions CROSS JOIN pos_registers USING (terminal_id)`,

  pos_cash_operational_cycles: `
    INSERT INTO pos_cash_operational_cycles (company_id, terminal_id, status, opening_base_amount, opened_by, closed_by,
      opened_at, closed_at, created_at, updated_at)
    SELECT 1, first.terminal_id, CASE WHEN last.session_id IS NULL THEN 'OPEN' ELSE 'CLOSED' END, 100000, 1, last.user_id,
      datetime(first.opened_at, '+5 minutes'), datetime(last.closed_at, '+5 minutes'), first.opened_at, first.opened_at
    FROM pos_register_sessions AS first
    LEFT JOIN pos_register_sessions AS last ON last.session_id = first.session_id + 4 * ${DAYS_PER_CYCLE - 1}
    WHERE (first.session_id - 1) / 4 % ${DAYS_PER_CYCLE} = 0`,

  clients: `
    ${numbersSql(CLIENTS)}
    INSERT INTO clients (company_id, name, phone, created_at, updated_at)
    SELECT 1, 'Cliente ' || number, 3000000000 + number, '${FIRST_DAY}T12:00:00.000Z', '${FIRST_DAY}T12:00:00.000Z' FROM numbers`,

  // Long notes, as if every quotation contained the terms and conditions.
  quotations: `
    ${numbersSql(QUOTATIONS)}
    INSERT INTO quotations (company_id, quotation_number, issue_date, status, total_amount, notes, created_by, created_at, updated_at)
    SELECT 1, 'COT-' || number, '${FIRST_DAY} 12:00:00', 'sent', 1000 * number, replace(hex(zeroblob(5000)), '00', 'condición '), 1,
      '${FIRST_DAY}T12:00:00.000Z', '${FIRST_DAY}T12:00:00.000Z'
    FROM numbers`,

  pos_sales: `
    ${numbersSql(SALES)}
    INSERT INTO pos_sales (sale_id, company_id, location_id, terminal_id, invoice_number, client_id, cashier_id, sale_date,
      payment_method_id, payment_status, status, register_session_id)
    SELECT number, 1, location_id, terminal_id,
      'POS-' || strftime('%Y%m%d', '${FIRST_DAY}', (${DAY_SQL}) || ' days') || '-' || printf('%04d', number - (${FIRST_SALE_OF_DAY_SQL}) + 1),
      CASE WHEN number % 3 = 0 THEN 1 + number % ${CLIENTS} END, 1,
      datetime('${FIRST_DAY} 08:00:00', (${DAY_SQL}) || ' days', (${TIME_OF_DAY_SQL} * 46800) || ' seconds'),
      CASE WHEN number % 50 > 0 THEN 1 + number % 7 / 3 END, CASE WHEN number % 50 > 0 THEN 'PAID' ELSE 'PENDING' END,
      CASE WHEN number % 50 > 0 THEN 'COMPLETED' WHEN number % 100 > 0 THEN 'PENDING' ELSE 'CANCELLED' END,
      (${DAY_SQL}) * 4 + terminal_id
    FROM numbers JOIN pos_terminals ON terminal_id = 1 + number % 4`,

  // Some products sell far more often than others, and ten sales have twenty-four lines.
  pos_sale_items: `
    INSERT INTO pos_sale_items (sale_id, product_id, quantity, unit_price, cost_price, line_total)
    SELECT sale_id, product_id, quantity, selling_price, cost_price, quantity * selling_price FROM (
      SELECT sale_id, 1 + (sale_id + line) % 3 AS quantity,
        1 + CAST(20000 * ${pseudoRandomSql('sale_id * 4 + line')} * ${pseudoRandomSql('sale_id * 4 + line')} AS INTEGER) AS wanted
      FROM pos_sales JOIN (SELECT 1 AS line UNION ALL SELECT 2 UNION ALL SELECT 3 UNION ALL SELECT 4)
        ON line <= 1 + (sale_id % 10 > 1) + (sale_id % 10 > 4) + (sale_id % 10 > 8))
    JOIN products ON product_id = wanted;
    UPDATE pos_sales SET subtotal = lines.total, total_amount = lines.total
    FROM (SELECT sale_id, SUM(line_total) AS total FROM pos_sale_items GROUP BY sale_id) AS lines
    WHERE lines.sale_id = pos_sales.sale_id`,

  pos_sale_payments: `
    INSERT INTO pos_sale_payments (sale_id, session_id, session_method_id, register_id, payment_method_id, amount,
      received_at, created_at, updated_at)
    SELECT sale_id, session_id, session_method_id, register_id, sales.payment_method_id, total_amount, sale_date, sale_date, sale_date
    FROM pos_sales AS sales CROSS JOIN pos_register_session_methods AS methods
      ON methods.session_id = sales.register_session_id AND methods.payment_method_id = sales.payment_method_id;
    UPDATE pos_register_session_methods AS methods SET expected_amount = received.amount,
      real_amount = CASE WHEN methods.session_id <= ${(DAYS - 1) * 4} THEN received.amount END
    FROM (SELECT session_method_id, SUM(amount) AS amount FROM pos_sale_payments GROUP BY session_method_id) AS received
    WHERE received.session_method_id = methods.session_method_id`,

  pos_cash_fund_movements: `
    INSERT INTO pos_cash_fund_movements (company_id, session_id, operational_cycle_id, source_sale_id, source_payment_id,
      terminal_id, fund_id, category_id, payment_method_id, movement_type, amount, description, created_by, created_at, updated_at)
    SELECT 1, session_id, (session_id - 1) / 4 / ${DAYS_PER_CYCLE} * 4 + 1 + (session_id - 1) % 4, sale_id, sale_payment_id,
      1 + (session_id - 1) % 4, fund_id, category_id, payment_method_id, 'IN',
      CASE funds.code WHEN 'inventory' THEN cost ELSE amount - cost END,
      'Venta #' || sale_id || CASE funds.code WHEN 'inventory' THEN ' - dinero para recompra de inventario' ELSE ' - utilidad real' END,
      1, received_at, received_at
    FROM (SELECT *, (SELECT SUM(quantity * cost_price) FROM pos_sale_items AS items WHERE items.sale_id = payments.sale_id) AS cost
      FROM pos_sale_payments AS payments) AS payments
    CROSS JOIN pos_cash_funds AS funds JOIN pos_cash_movement_categories AS categories
      ON categories.code = CASE funds.code WHEN 'inventory' THEN 'sale_inventory_recovery' ELSE 'sale_profit' END`,

  inventory: `
    INSERT INTO inventory (location_id, product_id, quantity, reserved_quantity, last_updated)
    SELECT location_id, product_id, 1 + (product_id + location_id) % 40, (product_id + location_id) % 100 = 0, '${FIRST_DAY} 07:00:00'
    FROM locations CROSS JOIN products`,

  // Everything sold or in stock was received on the first day.
  stock_movements: `
    INSERT INTO stock_movements (product_id, location_id, quantity, movement_type, reference_type, lot_number, expiration_date,
      created_by, created_at)
    SELECT stock.product_id, stock.location_id, stock.quantity + COALESCE(sold.quantity, 0), 'IN', 'OPENING_STOCK',
      'L' || inventory_id, CASE WHEN inventory_id % 5 < 3 THEN date('${FIRST_DAY}', (inventory_id % 1400) || ' days') END,
      1, '${FIRST_DAY} 07:00:00'
    FROM inventory AS stock LEFT JOIN (
      SELECT location_id, product_id, SUM(quantity) AS quantity FROM pos_sale_items JOIN pos_sales USING (sale_id)
      WHERE status <> 'CANCELLED' GROUP BY location_id, product_id
    ) AS sold USING (location_id, product_id);
    INSERT INTO stock_movements (product_id, location_id, quantity, movement_type, reference_id, reference_type, created_by, created_at)
    SELECT product_id, location_id, quantity, 'OUT', sale_id, 'POS_SALE', 1, sale_date
    FROM pos_sales CROSS JOIN pos_sale_items USING (sale_id) WHERE status <> 'CANCELLED'`,

  delivered_lots: `
    INSERT INTO delivered_lots (movement_id, location_id, product_id, lot_number, expiration_date, quantity,
      later_quantity)
    SELECT movement_id, location_id, product_id, lot_number, expiration_date, quantity, 0
    FROM stock_movements WHERE expiration_date IS NOT NULL`,

  logs: `
    INSERT INTO logs (user_id, company_id, action, entity_type, entity_id, description, created_at)
    SELECT 1, 1, CASE WHEN sale_id % 2 THEN 'view' ELSE 'update' END, 'pos_sale', sale_id,
      '{"invoice_number":"' || invoice_number || '"}', strftime('%Y-%m-%dT%H:%M:%fZ', sale_date, '+5 hours')
    FROM pos_sales WHERE sale_id % 4 < 2`,
};

/** Fills a database that has an owner, locations, terminals and products, but no sales yet. */
export function sellForYears(database: DatabaseSync): void {
  database.exec('PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA cache_size = -1000000');
  for (const [table, sql] of Object.entries(STEPS)) fillTable(database, table, sql);
  database.exec('ANALYZE; PRAGMA journal_mode = WAL');
}

/** Creates the table's indexes after the rows, which is much faster. */
function fillTable(database: DatabaseSync, table: string, sql: string) {
  const indexes = database
    .prepare("SELECT name, sql FROM sqlite_schema WHERE type = 'index' AND sql IS NOT NULL AND tbl_name = ?")
    .all(table);
  for (const { name } of indexes) database.exec(`DROP INDEX ${name}`);
  database.exec(`BEGIN; ${sql}; COMMIT`);
  for (const { sql: definition } of indexes) database.exec(String(definition));
}
