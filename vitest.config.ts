import { defineConfig } from 'vitest/config'

/** The time limits are far above what any test takes: they end what hangs, also on a busy machine. */
export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      {
        // Node.js by default; a test that needs a page begins with `// @vitest-environment happy-dom`.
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
          // A browser works beside each worker. Other numbers of workers are for a group of their own.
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
