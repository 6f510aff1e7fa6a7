import { globSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { ROOT } from '../support/root.ts';

process.chdir(ROOT);

const read = (path: string) => readFileSync(path, 'utf8');

/** Class names at the start of the top-level selectors of a stylesheet. */
function classesOf(stylesheet: string): string[] {
  const found: string[] = [];
  const open: string[] = [];
  const text = read(stylesheet).replace(/\/\*.*?\*\//gs, '');
  for (const [, selectors = '', sign] of text.matchAll(/([^{};]*)([{};])/g)) {
    const isInside = open.some(rule => !rule.startsWith('@'));
    if (sign === '{' && !isInside) found.push(...(selectors.match(/(?<=(^|,)\s*\.)[\w-]+/g) ?? []));
    if (sign === '{') open.push(selectors.trim());
    if (sign === '}') open.pop();
  }
  return found;
}

test('the styles of a screen reach no other screen', () => {
  const stylesheets = Map.groupBy(globSync('client/**/*.css'), path => path.startsWith('client/shell/ui/'));
  const controls = new Set(stylesheets.get(true)?.flatMap(classesOf));
  const components = globSync('client/**/*.tsx').map(path => {
    const used = [...read(path).matchAll(/className=("[^"]*"|{[^}]*})/g)].join(' ').match(/[\w-]+/g);
    return { path, used: used ?? [] };
  });
  const strays = stylesheets.get(false)?.flatMap(stylesheet => {
    const own = classesOf(stylesheet).filter(name => !controls.has(name));
    const strangers = components.filter(({ path }) => !path.startsWith(`${dirname(stylesheet)}/`));
    return strangers.flatMap(({ path, used }) =>
      used.filter(name => own.includes(name)).map(name => `.${name} of ${stylesheet} in ${path}`),
    );
  });
  expect(strays).toEqual([]);
});
