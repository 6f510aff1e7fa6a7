import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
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
