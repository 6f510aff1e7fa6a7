import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { unsupportedFeatures } from '../support/oldestBrowsers.ts';
import { anOpenShop } from '../support/shop.ts';
import { press, visit } from '../support/visit.ts';

const readBuiltFiles = (kind: string) =>
  globSync(`${process.env.TEST_CLIENT}/assets/*.${kind}`)
    .map(file => readFileSync(file, 'utf8'))
    .join('\n');

/** Features that the styles may use: pages work without them, or the build or a polyfill replaces them. */
const ALLOWED_FEATURES = [
  'at-rules.page',
  'properties.accent-color',
  'properties.box-decoration-break',
  'properties.font-family',
  // Safari lacks it, but has no forced colours either.
  'properties.forced-color-adjust',
  'properties.mask',
  'properties.overscroll-behavior',
  'properties.scrollbar-color',
  'properties.scrollbar-width',
  'properties.text-align',
  'properties.text-wrap',
  'selectors.has',
];

/** Pattern that finds a feature in a stylesheet with one rule or declaration per line. */
function patternOf(kind: string | undefined, first: string, more: string[]): RegExp {
  const last = `${more.at(-1) ?? first}(?![\\w-])`;
  const isPart = more.length > 0;
  switch (kind) {
    case 'properties':
      return new RegExp(isPart ? `^${first}:.*(?<![\\w-])${last}.*[;}]$` : `^${first}:.*[;}]$`, 'm');
    case 'selectors':
      return new RegExp(first === 'nesting' ? '&.*{$' : `:${last}.*{$`, 'm');
    case 'at-rules':
      return new RegExp(isPart ? `^@${first}.*\\(${last}` : `^@${last}`, 'm');
    default:
      return new RegExp(first === 'length' ? `:.*\\d${last}.*[;}]$` : `:.*(?<![\\w-])${last}\\(.*[;}]$`, 'm');
  }
}

test('the styles use no feature that one of the oldest browsers lacks', () => {
  const lines =
    readBuiltFiles('css')
      .replace(/\n/g, '')
      .match(/(?:"[^"]*"|[^{};"])*[{};]/g)
      ?.join('\n') ?? '';
  const used = unsupportedFeatures.flatMap(name => {
    const [language, kind, first = '', ...more] = name.split('.');
    return language === 'css' && patternOf(kind, first, more).test(lines) ? `${kind}.${first}` : [];
  });
  expect([...new Set(used)].sort()).toEqual(ALLOWED_FEATURES);
});

test('no regular expression uses syntax that one of the oldest browsers lacks', () => {
  expect(readBuiltFiles('js').match(/RegExp\([^()]*,[`'"]\w*v\w*[`'"]\)|\(\?[ims-]+:/g)).toBeNull();
});

test('a browser without ":has()" prints the receipt alone, and shows what is chosen', async () => {
  const { owner, products, sell } = await anOpenShop();
  await sell(products[0] as number, 1);
  const shell = () => Object.assign(CSS, { supports: () => false });
  const page = await visit('/health', { person: owner, shell });
  await page.route('**/*.css', async route => {
    const response = await route.fetch();
    const text = await response.text();
    const isApplied = route.request().resourceType() === 'stylesheet';
    await route.fulfill({ response, body: isApplied ? text.replaceAll(':has(', ':unknown(') : text });
  });

  await page.goto('/products');
  const choice = (name: string) => page.getByRole('radiogroup').getByText(name, { exact: true });
  const colourOf = (name: string) => choice(name).evaluate(label => getComputedStyle(label).color);
  const chosen = await colourOf('Todos');
  await choice('Servicios').click();
  await expect.poll(() => colourOf('Servicios')).toBe(chosen);

  await page.goto('/pos-orders');
  await press(page, 'Imprimir');
  await page.getByRole('article').waitFor();
  await page.emulateMedia({ media: 'print' });
  await expect.poll(() => page.locator('#root').isVisible()).toBe(false);
  expect(await page.getByRole('article').isVisible()).toBe(true);
});

test('a browser that is too old shows which one to install', async () => {
  const page = await visit('/login');
  const advice = page.getByText('Este navegador es demasiado antiguo');
  await page.getByRole('heading').waitFor();
  expect(await advice.isVisible()).toBe(false);
  await page.route('**/login', async route => {
    const response = await route.fetch();
    await route.fulfill({ response, body: (await response.text()).replace('container-type', 'unknown') });
  });
  await page.reload();
  await advice.click();
});
