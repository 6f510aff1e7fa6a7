import { rmSync, writeFileSync } from 'node:fs';
import { build } from 'vite';
import { runNode } from './runNode.ts';

const FOLDER = 'dist/phone';
/** `bcrypt` has no build for phones. This package has the same API and hashes. */
const HASHING_PACKAGE = '@node-rs/bcrypt';
const HASHING_VERSION = '1.10.8';

/** Entry points. The PDF worker must be next to the code that starts it. */
const ENTRY_POINTS = {
  main: 'server/main.ts',
  'assets/pdfThread': 'server/services/integrations/pdf/pdfThread.ts',
};

// Deletes only earlier build output: after a trial run, the folder also contains a database and secrets.
rmSync(`${FOLDER}/assets`, { recursive: true, force: true });
await buildServer();
installHashing();
runNode('node_modules/vite/bin/vite.js', 'build', '--mode', 'phone', '--logLevel', 'warn');

/** Bundles the entry points with all dependencies, except native modules. */
function buildServer() {
  return build({
    configFile: false,
    envDir: false,
    publicDir: false,
    logLevel: 'warn',
    ssr: { noExternal: true, external: ['bcrypt'] },
    build: {
      ssr: true,
      rolldownOptions: { input: ENTRY_POINTS, output: { paths: { bcrypt: HASHING_PACKAGE } } },
      outDir: FOLDER,
      emptyOutDir: false,
      target: 'node24',
    },
  });
}

/** Installs the native module for phones, and for this machine, so that the folder can be tried here. */
function installHashing() {
  const packages = [
    HASHING_PACKAGE,
    `${HASHING_PACKAGE}-android-arm64`,
    `${HASHING_PACKAGE}-android-arm-eabi`,
  ];

  writeFileSync(`${FOLDER}/package.json`, '{ "private": true, "type": "module" }\n');
  runNode(
    String(process.env.npm_execpath),
    'install',
    ...packages.map(name => `${name}@${HASHING_VERSION}`),
    // By default, npm refuses packages for other platforms.
    ...['--force', '--no-save', '--no-package-lock', '--no-audit', '--no-fund'],
    ...['--prefix', FOLDER],
  );
}
