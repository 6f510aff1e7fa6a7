/*
 * Checks that a registration confirmed with 201 survives a sudden end of the server process. In
 * every round several clients register accounts without pause until the server is killed at a
 * random moment, and the next round starts a server on the same file and port. Finally the test
 * opens the database itself and compares it with the confirmed usernames.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test, vi } from 'vitest';
import { freePort } from '../support/freePort.ts';
import { startServer } from '../support/serverProcess.ts';

const ROUNDS = 20;
const AT_ONCE = 6;

const directory = mkdtempSync(join(tmpdir(), 'vantiro-kill-'));
afterAll(() => rmSync(directory, { recursive: true, force: true }));

test.concurrent.for([
  { kind: 'a file', environment: { DB_STORAGE: join(directory, 'file.sqlite') } },
  {
    kind: 'a phone',
    environment: { DB_STORAGE: join(directory, 'phone.sqlite'), LUMIDORA_MOBILE_DATA_DIR: directory },
  },
])(
  `after ${ROUNDS} kills of the server, every confirmed registration is stored completely ($kind)`,
  async ({ environment }) => {
    const settings = { ...environment, DB_DIALECT: 'sqlite', PORT: String(await freePort()) };
    // Holds only names whose 201 arrived. A kill between commit and reply leaves a stored user
    // that is missing here, so the table may contain more names.
    const answered: string[] = [];
    for (let round = 1; round <= ROUNDS; round += 1) {
      const server = await startServer(settings);
      const registering = Array.from({ length: AT_ONCE }, (_, person) =>
        registerUntilKilled(server.address, `round${round}-${person}`, answered),
      );
      const before = answered.length;
      // Waits for at least two confirmations in this round, so the kill strikes a server that is
      // busy storing.
      await vi.waitFor(() => expect(answered.length).toBeGreaterThan(before + 1), 60_000);
      await pause(Math.random() * 200);
      await server.kill();
      // All clients must have failed before the next start, or they would carry on with the new
      // server on the same port.
      await Promise.all(registering);
    }
    // The last start recovers the database after the last kill.
    const server = await startServer(settings);
    await server.kill();

    const database = new DatabaseSync(settings.DB_STORAGE);
    const read = (sql: string) =>
      database
        .prepare(sql)
        .all()
        .map(row => Object.values(row)[0]);
    expect(read('PRAGMA integrity_check')).toEqual(['ok']);
    expect(answered.length).toBeGreaterThan(ROUNDS);
    expect(read('SELECT username FROM users')).toEqual(expect.arrayContaining(answered));
    // Company, user and role are stored in one transaction.
    const [users] = read('SELECT COUNT(*) FROM users');
    expect(read('SELECT COUNT(*) FROM companies')).toEqual([users]);
    // The inner joins drop a user without a role or company, which would make this count smaller
    // than the number of users.
    expect(
      read('SELECT COUNT(*) FROM users JOIN user_roles USING (user_id) JOIN companies USING (company_id)'),
    ).toEqual([users]);
    database.close();
  },
);

async function registerUntilKilled(address: string, person: string, answered: string[]) {
  // Any other status just leads to the next name; only a failed request ends the loop.
  for (let number = 1; ; number += 1) {
    const username = `${person}-${number}`;
    const account = { username, email: `${username}@shop.co`, full_name: username, password: 'secret-1' };
    const response = await fetch(`${address}/api/auth/register`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(account),
    }).catch(() => undefined);
    if (!response) return;
    if (response.status === 201) answered.push(username);
  }
}
