import { networkInterfaces } from 'node:os';
import { expect, test } from 'vitest';
import { openBrowser } from '../support/browser.ts';

const addresses = Object.values(networkInterfaces()).flatMap(addresses => addresses ?? []);
const outside = addresses.find(({ family, internal }) => family === 'IPv4' && !internal)?.address;

// A browser treats this machine's own loopback address more kindly than any other.
test.runIf(outside || process.env.CI)(
  'another device on the network sees the client',
  async () => {
    const { browser, port } = await openBrowser();
    const page = await browser.newPage();
    await page.goto(`http://${outside}:${port}/`);
    await page.getByRole('button', { name: 'Iniciar sesión' }).waitFor();
    expect(
      await page
        .locator('img')
        .last()
        .evaluate((image: HTMLImageElement) => image.naturalWidth),
    ).toBeGreaterThan(0);
  },
  30_000,
);
