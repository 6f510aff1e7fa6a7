/*
 * These tests open the pages of the AI analyses against a local language model, whose address and
 * key reach the server through environment variables. One model serves the whole file: a test sets
 * what it says, when it answers, or a failing response in its place. The first test compares a row
 * of each analysis with the expected words and numbers, the second one the messages and ways out
 * after a failure.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { findAccessibilityViolations } from '../support/browser.ts';
import { aBusyShop } from '../support/busyShop.ts';
import { aLanguageModel, sampleAnalyses } from '../support/languageModel.ts';
import { visit } from '../support/visit.ts';

const model = await aLanguageModel();
afterAll(model.close);
beforeEach(() => {
  // The model is shared, so a failing response left by one test would otherwise break the next
  // one.
  model.answers = undefined;
  vi.stubEnv('OPENAI_BASE_URL', model.url);
  vi.stubEnv('OPENAI_API_KEY', 'sk-server');
});
afterEach(() => vi.unstubAllEnvs());

test('the owner finds in each analysis what the model said, in the words of the shop', async () => {
  const shop = await aBusyShop();
  // The row of rice expected below fits this stock: 93.6 / 40 a day is 2.34 days, shown as 2, and
  // 1.346,4 + 93,6 makes 1.440. The fraction also shows that decimals survive.
  await Inventory.update({ quantity: 93.6 }, { product_id: shop.rice });
  model.says = sampleAnalyses(shop);
  const hub = await visit('/ai-reports', { person: shop.owner });
  await hub.getByRole('link', { name: /Pronóstico de la Demanda/ }).waitFor();
  expect(await findAccessibilityViolations(hub)).toEqual([]);
  const doors = await hub.getByRole('list').last().getByRole('link').all();
  const addresses = await Promise.all(doors.map(async door => (await door.getAttribute('href')) ?? ''));
  // The model holds its answers until this promise resolves. Each page can thus be seen waiting,
  // which a quick answer could hide.
  const { promise, resolve: answer } = Promise.withResolvers<void>();
  model.thinks = promise;
  const pages = await Promise.all(
    addresses.map(async address => {
      const page = await hub.context().newPage();
      await page.goto(address);
      await page.getByText('La IA está preparando los datos').waitFor();
      return page;
    }),
  );
  answer();
  const seen = await Promise.all(
    pages.map(async page => {
      // Row 0 holds the column headings.
      const row = page.getByRole('row').nth(1);
      await row.waitFor();
      expect(await findAccessibilityViolations(page)).toEqual([]);
      // Tabs, line breaks and non-breaking spaces all become one plain space, so that the patterns
      // below can match cells and amounts such as "$ 5.000". Promise.all keeps the order of the
      // links, which is the order of the patterns.
      return (await row.innerText()).replace(/\s+/g, ' ');
    }),
  );
  expect(seen).toEqual([
    expect.stringMatching(
      /^Arroz .* 30d Prom\/día: 40,00 1\.200 .* 90d Prom\/día: - - MEDIA RUPTURA 2 1\.346,4 /,
    ),
    expect.stringMatching(/^Café .* \$ 5\.000 - 1 BAJO 10,0% -$/),
    expect.stringMatching(/^Arroz .* \$ 1\.000 \$ 1\.100 \+12,0% - -$/),
    expect.stringMatching(/^PROMEDIO Café .* \$ 20\.000 \$ 8\.000 40,00% 4 2 76,92%/),
    expect.stringMatching(/^Velas .* 30 9\.999 180 MUERTA Descuento del 20 al 40%/),
    expect.stringMatching(/^X-SELL Ofrece Café con Arroz Arroz • Café - -$/),
  ]);
});

test('only a missing or refused key links to the settings; other failures offer a retry', async () => {
  const shop = await aBusyShop();
  model.says = sampleAnalyses(shop);
  vi.stubEnv('OPENAI_API_KEY', '');
  const page = await visit('/ai-reports/slow-moving-inventory', { person: shop.owner });
  const toSettings = page.getByRole('link', { name: 'Configurar Clave API' });
  await page.getByText('Clave API de OpenAI no configurada').waitFor();
  expect(await toSettings.getAttribute('href')).toBe('/organization-settings');

  vi.stubEnv('OPENAI_API_KEY', 'sk-server');
  model.answers = response => response.writeHead(401).end();
  await page.goto('/ai-reports/demand-forecasting');
  await page.getByText('OpenAI no aceptó la clave API').waitFor();
  expect(await findAccessibilityViolations(page)).toEqual([]);

  model.answers = response => response.writeHead(503).end();
  await page.reload();
  await page.getByText('El servicio de IA no respondió').waitFor();
  // After a 503 the key is not to blame, so the page must not send the owner to the settings.
  expect(await toSettings.count()).toBe(0);
  model.answers = undefined;
  await page.getByRole('button', { name: 'Intentar de nuevo' }).click();
  await page.getByRole('row', { name: /Café/ }).waitFor();
  await page.getByPlaceholder('Buscar por producto, SKU o categoría').fill('cafe');
  await page.getByText('1 producto').waitFor();
  // Two rows are the headings and Café, found although "cafe" was typed without its accent.
  expect(await page.getByRole('row').count()).toBe(2);
});
