import { defineConfig } from 'vitest/config'

/**
 * The time limits are much longer than any test takes, also on a busy machine. They only end tests that hang.
 */
export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      {
        // Tests run in Node.js. Those that need a DOM begin with `// @vitest-environment happy-dom`.
        test: {
          name: 'unit',
          include: ['{src,server,phone,scripts}/**/*.test.ts'],
          environment: 'node',
          setupFiles: 'tests/test-dom.ts',
          testTimeout: 600_000,
          hookTimeout: 120_000,
        },
      },
      {
        test: {
          name: 'app',
          include: ['tests/**/*.test.ts'],
          exclude: ['tests/browser/**'],
          setupFiles: 'tests/test-dom.ts',
          globalSetup: 'tests/app/demo-server.ts',
          testTimeout: 600_000,
          hookTimeout: 120_000,
        },
      },
      {
        test: {
          name: 'browser',
          include: ['tests/browser/**/*.test.ts'],
          globalSetup: 'tests/browser/build-page.ts',
          // Uses fewer workers, because each of them also starts a browser. Vitest requires a group of its
          // own for a project with another number of workers.
          maxWorkers: '50%',
          sequence: { groupOrder: 1 },
          testTimeout: 600_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 60_000 } },
        },
      },
    ],
  },
})
