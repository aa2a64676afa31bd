/*
 * Writes small source trees into temporary folders and checks which complaints `checkImports`
 * returns for them. The tables cover a forbidden import for each rule, the many ways to write an
 * import, and cycles; a last tree that keeps the rules must give an empty list. Each tree holds
 * just the files its case needs, so the number of complaints is exact.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { checkImports } from './check-imports.mjs';

/**
 * Takes file texts by their path from the root, and returns the complaints about them. The folder
 * goes when the calling test has finished, so call it only inside a test.
 */
function house(files: Record<string, string>): string[] {
  const root = mkdtempSync(path.join(tmpdir(), 'house-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(root, name)), { recursive: true });
    writeFileSync(path.join(root, name), text);
  }
  return checkImports(root);
}

test.each([
  ['common using a program', 'src/common/a.ts', 'src/kordo/base/b.ts'],
  ['a lower floor using a higher one', 'src/kordo/base/a.ts', 'src/kordo/links/b.ts'],
  ['a feature using its neighbour', 'src/kordo/search/a.ts', 'src/kordo/links/b.ts'],
  ['a program using another', 'src/clipper/a.ts', 'src/kordo/base/b.ts'],
  ['src using the host app', 'src/kordo/shell/a.ts', 'host/b.ts'],
  ['an upward import in the gallery', 'src/brimPattern/store/a.ts', 'src/brimPattern/pages/b.ts'],
  ['a room using the entry of its program', 'src/comm_engine/engine/a.ts', 'src/comm_engine/b.ts'],
  ['a source using a helper of tests', 'src/kordo/shell/a.ts', 'src/kordo/base/testing/b.ts'],
])('refuses %s', (_, from, to) => {
  // From `src/kordo/base/a.ts` to `src/kordo/links/b.ts` this gives `../links/b`, so the lookup
  // has to add the extension itself.
  const specifier = path.relative(path.dirname(from), to).replace(/\.ts$/, '');
  expect(house({ [from]: `import { b } from '${specifier}';`, [to]: 'export const b = 1;' })).toHaveLength(1);
});

test.each([
  ['a.ts', "import type { B } from '../../dravo/base/b';"],
  ['a.ts', "export { type B } from '../../dravo/base/b';"],
  ['a.ts', "type A = import('../../dravo/base/b').B;"],
  ['a.ts', "import '../../dravo/base/b.js';"],
  ['a.ts', "import '../../dravo/base/b.css';"],
  ['a.ts', "new Worker(new URL('../../dravo/base/b.ts', import.meta.url));"],
  ['a.ts', "const all = 'image/*';\nimport('../../dravo/base/b');\n/* */"],
  ['a.css', '@import "../../dravo/base/b.css";'],
  ['a.css', '.a { composes: b from "../../dravo/base/b.css"; }'],
])('sees in %s: %s', (name, source) => {
  const files = { [`src/kordo/base/${name}`]: source, 'src/dravo/base/b.ts': '', 'src/dravo/base/b.css': '' };
  expect(house(files)).toEqual([expect.stringContaining('a program never imports another')]);
});

test('refuses a room that has no floor', () => {
  expect(house({ 'src/kordo/attic/a.ts': '' })).toHaveLength(1);
});

test.each([
  ['src/common/a.ts', 'src/common/b.ts'],
  ['host/a.mjs', 'host/b.mjs'],
])('refuses the cycle of %s and %s, also through a lazy import, but not through a type', (a, b) => {
  const back = `'./${path.basename(a)}'`;
  // The first file imports the second at once, and the second imports the first only when its
  // function runs; both make an edge.
  const files = { [a]: `import './${path.basename(b)}';`, [b]: `export const a = () => import(${back});` };
  expect(house(files)).toEqual([`import cycle: ${a} -> ${b} -> ${a}`]);
  // Only the TypeScript pair can hold a type import, so the `.mjs` pair skips this half.
  if (b.endsWith('.ts')) expect(house({ ...files, [b]: `import { type A } from ${back};` })).toEqual([]);
});

test('lets floors look down', () => {
  expect(
    house({
      'src/kordo/shell/a.ts': "import { b } from '../links/b';",
      'src/kordo/links/b.ts': "import { c } from '../base/c';\nexport const b = c;",
      'src/kordo/base/c.ts': "import { d } from '../../common/d';\nexport const c = d;",
      'src/common/d.ts': 'export const d = 1;',
    }),
  ).toEqual([]);
});
