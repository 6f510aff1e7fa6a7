import { rmSync, writeFileSync } from 'node:fs';
import { build } from 'vite';
import { runNode } from './runNode.ts';

const FOLDER = 'dist/phone';
/** `bcrypt` is made for every machine but phones. This one has the same functions and hashes. */
const HASHING = '@node-rs/bcrypt';
const HASHING_VERSION = '1.10.8';

/** The programs, the second of which runs as a thread and stands beside the code that starts it. */
const PROGRAMS = {
  main: 'server/main.ts',
  'assets/pdfThread': 'server/services/integrations/pdf/pdfThread.ts',
};

// Only what an earlier build left: whoever tried the folder has records and secrets beside it.
rmSync(`${FOLDER}/assets`, { recursive: true, force: true });
await buildServer();
installHashing();
runNode('node_modules/vite/bin/vite.js', 'build', '--mode', 'phone', '--logLevel', 'warn');

/** The phone entry and the thread with all that they import, but for what is not JavaScript. */
function buildServer() {
  return build({
    configFile: false,
    envDir: false,
    publicDir: false,
    logLevel: 'warn',
    ssr: { noExternal: true, external: ['bcrypt'] },
    build: {
      ssr: true,
      rolldownOptions: { input: PROGRAMS, output: { paths: { bcrypt: HASHING } } },
      outDir: FOLDER,
      emptyOutDir: false,
      target: 'node24',
    },
  });
}

/** Machine code: for the phones, and for this machine to try the folder on. */
function installHashing() {
  const packages = [HASHING, `${HASHING}-android-arm64`, `${HASHING}-android-arm-eabi`];

  writeFileSync(`${FOLDER}/package.json`, '{ "private": true, "type": "module" }\n');
  runNode(
    String(process.env.npm_execpath),
    'install',
    ...packages.map(name => `${name}@${HASHING_VERSION}`),
    // Without force, npm refuses what is made for other machines.
    ...['--force', '--no-save', '--no-package-lock', '--no-audit', '--no-fund'],
    ...['--prefix', FOLDER],
  );
}
