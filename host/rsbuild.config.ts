/*
 * Builds the host app into `HOST_DIST`, or `../dist-host` if that isn't set, and empties the
 * folder first.
 */
import { defineConfig } from '@rsbuild/core';
import { pluginReact } from '@rsbuild/plugin-react';

export default defineConfig({
  root: import.meta.dirname,
  plugins: [pluginReact()],
  source: { entry: { index: './app/main.tsx' } },
  html: { template: './app/index.html' },
  output: { distPath: { root: process.env.HOST_DIST || '../dist-host' }, cleanDistPath: true },
});
