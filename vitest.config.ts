import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { missingPrograms } from './tests/support/programs.ts';

const skipped = missingPrograms().map(({ project }) => project);

/** Files that take a minute or more would otherwise end long after all others, for projects go by their names. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isLong = ({ project }: TestSpecification) => ['webkit', 'process'].includes(project.name);
    return (await super.sort(files)).sort((a, b) => Number(isLong(b)) - Number(isLong(a)));
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    // Each browser keeps more than one core busy: with more workers, every test is slower, and the run not quicker.
    maxWorkers: '90%',
    // What the server prints matters where a test fails.
    silent: 'passed-only',
    // A line that the server prints after the last test of a file, because a page has just been closed, may get lost.
    onUnhandledError: ({ message }) => !message.includes('Closing rpc while "onUserConsoleLog" was pending'),
    globalSetup: 'tests/support/testFolder.ts',
    projects: [
      project('unit', 'unit', { experimental: {} }),
      // Each process loads the server once for all of its files, but for those that change what companies share.
      ...onEachDatabase('api', { isolate: false }),
      ...onEachDatabase('alone'),
      // What the server says to those around it hardly depends on the kind of database.
      project('outside', 'outside'),
      project('process', 'process'),
      project('browser', 'browser', { isolate: false, globalSetup: 'tests/support/buildClient.ts' }),
      project('browser-alone', 'browser/alone', {
        globalSetup: 'tests/support/buildClient.ts',
        include: ['tests/browser/alone/*.test.ts', 'tests/otherBrowsers/typedNumbers.test.ts'],
      }),
      ...['firefox', 'webkit'].map(name =>
        project(name, 'otherBrowsers', {
          env: { TEST_BROWSER: name },
          globalSetup: 'tests/support/buildClient.ts',
        }),
      ),
    ].filter(({ test }) => !skipped.some(name => test?.name?.toString().startsWith(name))),
  },
});

function onEachDatabase(folder: string, options = {}) {
  return ['sqlite', 'phone', 'mysql'].map(kind =>
    project(folder === 'api' ? kind : `${kind}-${folder}`, folder, {
      ...options,
      env: { TEST_DATABASE: kind },
      ...(kind === 'mysql' && { globalSetup: 'tests/support/mariadb.ts' }),
    }),
  );
}

function project(name: string, folder: string, options = {}): TestProjectInlineConfiguration {
  return {
    test: {
      name,
      include: [`tests/${folder}/*.test.ts`],
      setupFiles: 'tests/support/environment.ts',
      // A busy machine is slow, not wrong: what never comes ends a single wait.
      testTimeout: 600_000,
      hookTimeout: 180_000,
      expect: { poll: { timeout: 60_000 } },
      // Node.js loads the server itself, as in a shop.
      experimental: { viteModuleRunner: false },
      ...options,
    },
  };
}
