import { readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { settings } from '../../server/config/settings.ts';
import { ROOT } from '../support/root.ts';

process.chdir(ROOT);

test('the page about the settings names every one that the server reads', () => {
  const code = readFileSync('server/config/settings.ts', 'utf8');
  const page = readFileSync('docs/settings.md', 'utf8');
  const names = [
    ...[...code.matchAll(/(?:text|list|required)\('(\w+)'\)|process\.env\.(\w+)/g)].map(
      ([, name, direct]) => name ?? direct,
    ),
    ...[...code.matchAll(/own\('(\w+)'\)/g)].map(([, name]) => `LUMIDORA_${name}`),
  ];
  expect(names.length).toBeGreaterThan(50);
  expect(names.filter(name => !page.includes(`\`${name}\``))).toEqual([]);
});

test.each([
  { named: '127.0.0.1', trusted: ['127.0.0.1', '::1'] },
  { named: '::1, 10.0.0.9', trusted: ['127.0.0.1', '::1', '10.0.0.9'] },
  { named: '10.0.0.9', trusted: ['10.0.0.9'] },
  { named: '', trusted: [] },
])('where "$named" is named as the proxy, $trusted are trusted', ({ named, trusted }) => {
  vi.stubEnv('TRUSTED_PROXIES', named);
  expect([...new Set(settings.trustedProxies)].sort()).toEqual(trusted.sort());
  vi.unstubAllEnvs();
});
