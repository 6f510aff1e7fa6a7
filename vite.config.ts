import { join, resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { OLDEST_BROWSERS } from './client/app/polyfills/oldestBrowsers.ts';

const BUILDS = {
  web: { folder: 'public/client', deploymentMode: 'web', serverAddress: '' },
  phone: {
    folder: 'dist/phone/public/client',
    deploymentMode: '',
    serverAddress: 'http://127.0.0.1:3005',
  },
};

/** What many screens need comes in few files: sixty small ones weigh more, and each is asked for by itself. */
const FILES = [
  { name: 'ground', tags: ['$initial' as const] },
  // What the sign-in needs as well.
  {
    name: 'door',
    test: /lucide|hook-form|icon.svg|shell.(Lang|records.(lists|validationRules)|ui.(Choices|Field|Form|LazyDialog)\.)/,
    // The icons of a single screen come with that screen.
    minShareCount: 2,
  },
  { name: 'desk', test: /radix|bill.money|client.shell.(?!texts)/ },
  { name: 'till', test: /client.(app|pos|catalog)/, minShareCount: 2 },
];

export default defineConfig(({ mode }) => {
  const { folder, deploymentMode, serverAddress } = mode === 'phone' ? BUILDS.phone : BUILDS.web;
  return {
    root: join(import.meta.dirname, 'public'),
    publicDir: false,
    // The server's secrets lie in the environment file: the client's build does not read it.
    envDir: false,
    plugins: [react()],
    resolve: { alias: { '/client': join(import.meta.dirname, 'client') } },
    define: {
      'import.meta.env.OLDEST_SAFARI': JSON.stringify(`${OLDEST_BROWSERS.safari}`),
      'import.meta.env.DEPLOYMENT_MODE': JSON.stringify(deploymentMode),
      'import.meta.env.SERVER_ADDRESS': JSON.stringify(serverAddress),
      'import.meta.env.VERSION_ENDPOINT': JSON.stringify(process.env.VERSION_ENDPOINT ?? ''),
      'import.meta.env.PAIRING_KEY_SHA256': JSON.stringify(process.env.PAIRING_KEY_SHA256 ?? ''),
      ...invoicingTestIssuer(),
    },
    build: {
      target: Object.entries(OLDEST_BROWSERS).map(([browser, version]) => browser + version),
      outDir: resolve(folder),
      emptyOutDir: true,
      assetsInlineLimit: 0,
      // WebKit remembers what did not arrive ahead of time, and gives the failure to new pages as well.
      modulePreload: false,
      rolldownOptions: { output: { codeSplitting: { groups: FILES } } },
    },
  };
});

/** Whose data the set-up of electronic invoicing fills in for tests. Everybody can read a build: no PIN and no key. */
function invoicingTestIssuer() {
  const names = ['DIAN_TEST_NIT', 'DIAN_TEST_DV', 'DIAN_TEST_SOFTWARE_ID', 'DIAN_TEST_SET_ID'];
  return Object.fromEntries(
    names.map(name => [`import.meta.env.${name}`, JSON.stringify(process.env[name] ?? '')]),
  );
}
