/*
 * Runs the cache of login companies against a `Map` behind a fake `localStorage`. The map is not
 * cleared between the tests, so each case of the second test first stores its own damaged text.
 */
import { expect, test, vi } from 'vitest';
import { cacheLoginCompanies, getCachedLoginCompanies } from '../../client/access/loginCompanies.ts';

vi.mock('../../client/shell/start/deployment.ts', () => ({ deployment: { mode: 'web', serverAddress: '' } }));

const storage = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => storage.get(key) ?? null,
  setItem: (key: string, value: string) => storage.set(key, value),
  removeItem: (key: string) => storage.delete(key),
});

test('the device stores each company once, and no invalid ones', () => {
  cacheLoginCompanies([
    { company_id: 3, name: 'Tienda', is_active: null },
    { company_id: '0', name: 'Nothing' },
    { company_id: 4, name: '   ' },
    { company_id: 5, name: ' Panadería ', email: ' ', is_active: false },
    { company_id: 3, name: 'Tienda La Esquina' },
  ]);
  // Id 3 comes once, with the name of its later entry. A blank email becomes null, and a company
  // counts as active unless `is_active` is false.
  expect(getCachedLoginCompanies()).toEqual([
    { company_id: 3, name: 'Tienda La Esquina', email: null, logo_url: null, is_active: true },
    { company_id: 5, name: 'Panadería', email: null, logo_url: null, is_active: false },
  ]);
});

test.each(['{', 'null', '7'])('the invalid stored list %s is read as empty', text => {
  storage.set('vantiro.loginCompanies.v1', text);
  expect(getCachedLoginCompanies()).toEqual([]);
});
