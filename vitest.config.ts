import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';
import { missingPrograms } from './tests/support/programs.ts';

const skipped = missingPrograms().map(({ project }) => project);

export default defineConfig({
  test: {
    // What the server prints matters where a test fails.
    silent: 'passed-only',
    projects: [
      project('unit', 'unit'),
      project('sqlite', 'api'),
      project('phone', 'api'),
      project('mysql', 'api', { globalSetup: 'tests/support/mariadb.ts' }),
      // What the server says to those around it hardly depends on the kind of database.
      project('outside', 'outside'),
      project('process', 'process'),
      project('browser', 'browser', { globalSetup: 'tests/support/buildClient.ts' }),
    ].filter(({ test }) => !skipped.some(name => name === test?.name)),
  },
});

/** The tests of one folder. Those of the API run once for each kind of database. */
function project(name: string, folder: string, options = {}): TestProjectInlineConfiguration {
  return {
    test: {
      name,
      include: [`tests/${folder}/**/*.test.ts`],
      env: folder === 'api' ? { TEST_DATABASE: name } : {},
      setupFiles: 'tests/support/environment.ts',
      // A busy machine is slow, not wrong.
      testTimeout: 180_000,
      hookTimeout: 60_000,
      expect: { poll: { timeout: 60_000 } },
      ...options,
    },
  };
}
