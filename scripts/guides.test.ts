/*
 * Collects the script file names that stand in backticks in the guides, and fails with the list of
 * those found neither from the working folder nor as the end of a source file's path.
 */
import { existsSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { sourceFiles } from './check-imports.mjs';

test('a file that a guide names is where the guide says', () => {
  const files = sourceFiles('.').map(file => `/${file}`);
  const text = ['README.md', 'docs/contributing.md', 'docs/embedding.md']
    .map(guide => readFileSync(guide, 'utf8'))
    .join('\n');
  const named = [...text.matchAll(/`([\w./-]+\.(?:tsx?|mjs))`/g)].map(([, file]) => file);
  // Without this, a pattern that matches nothing would pass.
  expect(named.length).toBeGreaterThan(10);
  const isThere = (name: string) => existsSync(name) || files.some(file => file.endsWith(`/${name}`));
  const missing = named.filter(name => !name.startsWith('NAME.') && !isThere(name));
  expect(missing).toEqual([]);
});
