import { playwright } from '@vitest/browser-playwright';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';
import packageJson from './package.json' with { type: 'json' };
import { launchOptions } from './scripts/chromium.mjs';
import { webKit } from './scripts/webKitProvider.ts';

/** A condition that holds ends the wait at once: only a failure takes this long, however busy the machine. */
const expect = { poll: { timeout: 10_000 } };

/** Real keys and gestures come apart on a busy machine. `npm test` names each test that needed it. */
const retry = process.env.CI ? 1 : 0;

const unit = {
  // Clones may share one `node_modules`, but not what was made of it.
  cacheDir: '.build-vite',
  css: { modules: { localsConvention: 'camelCase' } },
  // Found late, a package would reload the page under a running test.
  optimizeDeps: {
    include: [
      ...Object.keys(packageJson.dependencies).filter(name => name !== 'lib0'),
      '@bufbuild/protobuf/reflect',
      '@bufbuild/protobuf/wkt',
      'fast-check',
      'lib0/encoding',
      'lib0/decoding',
      'markdown-it-emoji/lib/data/full.mjs',
      'react-dom/client',
      'react/jsx-runtime',
      'react/jsx-dev-runtime',
    ],
  },
  test: {
    name: 'unit',
    include: ['{src,host/programs}/**/*.test.{ts,tsx}'],
    css: { include: /.+/ },
    setupFiles: ['seedProperties', 'ownStorage', 'freezeShared', 'waitPatiently'].map(
      name => `scripts/${name}.ts`,
    ),
    testTimeout: 30_000,
    expect,
    browser: {
      enabled: true,
      headless: true,
      screenshotFailures: false,
      provider: playwright({ launchOptions: launchOptions() }),
      instances: [{ browser: 'chromium' }],
    },
  },
} satisfies TestProjectInlineConfiguration;

export default defineConfig({
  test: {
    projects: [
      unit,
      {
        test: {
          name: 'node',
          include: ['{host/{app,server},scripts,bench}/**/*.test.ts'],
          testTimeout: 30_000,
          expect,
        },
      },
      {
        // Opens the built pages from their files: `npm run build` comes first.
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          exclude: ['e2e/webKit/**'],
          setupFiles: ['e2e/failOnPageErrors.ts'],
          // Each test file drives a browser of several processes: more at once only starve each other.
          maxWorkers: '50%',
          sequence: { groupOrder: 1 },
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect,
          retry,
        },
      },
      {
        // The built pages in Safari's engine, which Debian has (`scripts/webKit.mjs`).
        test: {
          name: 'webkit',
          include: ['e2e/webKit/**/*.test.ts'],
          maxWorkers: 3,
          sequence: { groupOrder: 2 },
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect,
          retry,
        },
      },
      {
        // All units again: `npm test` runs some of them.
        ...unit,
        test: {
          ...unit.test,
          name: 'webkit-unit',
          setupFiles: [...unit.test.setupFiles, 'scripts/webKitFirstKey.ts', 'scripts/webKitLeftOut.ts'],
          maxWorkers: 3,
          sequence: { groupOrder: 2 },
          retry,
          browser: { ...unit.test.browser, provider: webKit(), instances: [{ browser: 'webkit' }] },
        },
      },
    ],
  },
});
