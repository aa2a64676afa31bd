import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { checkImports } from './check-imports.mjs';

function house(files: Record<string, string>): string[] {
  const root = mkdtempSync(path.join(tmpdir(), 'house-'));
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(root, name)), { recursive: true });
    writeFileSync(path.join(root, name), text);
  }
  return checkImports(root);
}

test.each([
  ['common using a program', 'src/common/a.ts', 'src/kordo/base/b.ts'],
  ['a lower floor using a higher one', 'src/kordo/base/a.ts', 'src/kordo/commands/b.ts'],
  ['a feature using its neighbour', 'src/kordo/blocks/a.ts', 'src/kordo/commands/b.ts'],
  ['a program using another', 'src/clipper/a.ts', 'src/kordo/base/b.ts'],
  ['src using the host app', 'src/kordo/shell/a.ts', 'host/b.ts'],
])('refuses %s', (_, from, to) => {
  const specifier = path.relative(path.dirname(from), to).replace(/\.ts$/, '');
  const line = `import {\n  b,\n} from '${specifier.startsWith('.') ? specifier : `./${specifier}`}';`;
  expect(house({ [from]: line, [to]: 'export const b = 1;' })).toHaveLength(1);
  expect(house({ [from]: line.replace('import', 'import type'), [to]: 'export const b = 1;' })).toEqual([]);
});

test('refuses cycles, also through a lazy import', () => {
  const files = {
    'src/common/a.ts': "import './b';",
    'src/common/b.ts': "export const a = () => import('./a');",
  };
  expect(house(files)).toEqual(['import cycle: src/common/a.ts -> src/common/b.ts -> src/common/a.ts']);
});

test('lets floors look down', () => {
  expect(
    house({
      'src/kordo/shell/a.ts': "import { b } from '../commands/b';",
      'src/kordo/commands/b.ts': "import { c } from '../base/c';\nexport const b = c;",
      'src/kordo/base/c.ts': "import { d } from '../../common/d';\nexport const c = d;",
      'src/common/d.ts': 'export const d = 1;',
    }),
  ).toEqual([]);
});
