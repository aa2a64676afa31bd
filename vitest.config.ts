import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import packageJson from './package.json' with { type: 'json' };
import { findChromium } from './scripts/chromium.mjs';

/** Keys that belong together come apart on a machine that is busy with everything at once. */
const retry = process.env.CI ? 2 : 0;

export default defineConfig({
  test: {
    projects: [
      {
        css: { modules: { localsConvention: 'camelCase' } },
        // Found late, a package would reload the page under a running test.
        optimizeDeps: {
          include: [
            ...Object.keys(packageJson.dependencies).filter(name => !['lib0', 'y-protocols'].includes(name)),
            '@bufbuild/protobuf/reflect',
            '@bufbuild/protobuf/wkt',
            'lib0/encoding',
            'lib0/decoding',
            'y-protocols/awareness',
            'y-protocols/sync',
            'markdown-it-emoji/lib/data/full.mjs',
            'react-dom/client',
            'react/jsx-runtime',
            'react/jsx-dev-runtime',
          ],
        },
        test: {
          name: 'unit',
          include: ['src/**/*.test.{ts,tsx}'],
          css: { include: /.+/ },
          testTimeout: 30_000,
          retry,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      { test: { name: 'node', include: ['{host,scripts,bench}/**/*.test.ts'], retry } },
      {
        // Opens the built pages from their files: `npm run build` comes first.
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 30_000,
          hookTimeout: 60_000,
          retry,
        },
      },
    ],
  },
});
