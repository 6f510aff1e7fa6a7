import { execFileSync } from 'node:child_process';
import { networkInterfaces } from 'node:os';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { freePort } from '../support/freePort.ts';
import { findProgram } from '../support/programs.ts';
import { startServer } from '../support/serverProcess.ts';

const addresses = Object.values(networkInterfaces()).flatMap(addresses => addresses ?? []);
const outside = addresses.find(({ family, internal }) => family === 'IPv4' && !internal)?.address;

// A browser treats this machine's own loopback address more kindly than any other.
test.runIf(outside || process.env.CI)(
  'another device on the network sees the client',
  async () => {
    execFileSync(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']);
    const port = await freePort();
    const server = await startServer({
      DB_DIALECT: 'sqlite',
      DB_STORAGE: process.env.DB_STORAGE ?? '',
      PORT: `${port}`,
    });
    onTestFinished(() => server.kill());
    const browser = await chromium.launch({ executablePath: findProgram('browser'), args: ['--no-sandbox'] });
    onTestFinished(() => browser.close());

    const page = await browser.newPage();
    await page.goto(`http://${outside}:${port}/`);
    await page.getByRole('button', { name: 'Iniciar sesión' }).waitFor();
    expect(
      await page.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth),
    ).toBeGreaterThan(0);
  },
  30_000,
);
