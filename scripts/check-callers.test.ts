/*
 * Builds a small source tree in a temporary folder and compares the whole list from `findUncalled`
 * with the two names expected, so a missed name and a false alarm both fail.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findUncalled } from './check-callers.mjs';

test('finds what nothing calls, and nothing else', () => {
  const root = mkdtempSync(path.join(tmpdir(), 'callers-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  mkdirSync(path.join(root, 'src/common'), { recursive: true });
  const write = (name: string, text: string) => writeFileSync(path.join(root, name), text);
  // `byTheBuild` is spared because its name stands in this file's text.
  write('rsbuild.config.ts', "const swapped = ['src/common/a.ts', 'byTheBuild'];");
  // `byItself` is spared as its word occurs twice here, and `Shape` is no value.
  write(
    'src/common/a.ts',
    `export function uncalled() {}
     export const called = 1, byItself = 2, byTheBuild = 3, { alsoCalled } = window;
     export const uncalledToo = byItself;
     export interface Shape {}`,
  );
  write('src/common/b.ts', "import { called as other } from './a';\nexport * as all from './c';\nother;");
  write('src/common/c.ts', 'export const inAll = 1;');
  expect(findUncalled(root)).toEqual(['src/common/a.ts uncalled', 'src/common/a.ts uncalledToo']);
});
