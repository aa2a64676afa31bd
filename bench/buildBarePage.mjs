import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { createRsbuild } from '@rsbuild/core';

/** Builds a page around one script that uses a library as it is, and answers its address. */
export async function buildBarePage(folder, script, body) {
  const template = path.join(folder, 'template.html');
  writeFileSync(template, `<!doctype html><body>${body}`);
  const rsbuild = await createRsbuild({
    cwd: path.resolve(import.meta.dirname, '..'),
    loadEnv: false,
    rsbuildConfig: {
      mode: 'production',
      logLevel: 'error',
      source: { entry: { bare: script } },
      html: { template },
      output: { distPath: { root: path.join(folder, 'dist') }, assetPrefix: 'auto' },
      performance: { printFileSize: false },
    },
  });
  await rsbuild.build();
  return pathToFileURL(path.join(folder, 'dist', 'bare.html')).href;
}
