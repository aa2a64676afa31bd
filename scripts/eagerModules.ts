/**
 * A browser compiles a script on a thread of its own while the script loads, without the functions that don't look as
 * if they were called at once: those hold the page up when they are called. A module's function is called at once, and
 * parentheses around it say so. The minifier takes them off, so they are put on when it is done.
 */
import type { RsbuildPlugin } from '@rsbuild/core';
import { type Expression, type ObjectExpression, parseSync, type Statement } from 'oxc-parser';

type Found = Expression | Statement | null | undefined;

/** The page's modules stand in the entry's first variables, those of other pieces are handed to `push`. */
function moduleLists(node: Found): ObjectExpression[] {
  if (node?.type === 'ExpressionStatement') return moduleLists(node.expression);
  if (node?.type === 'ParenthesizedExpression') return moduleLists(node.expression);
  if (node?.type === 'VariableDeclaration') return node.declarations.flatMap(({ init }) => moduleLists(init));
  if (node?.type === 'ObjectExpression') return [node];
  if (node?.type !== 'CallExpression') return [];
  const [piece] = node.arguments;
  if (piece?.type === 'ArrayExpression') return moduleLists(piece.elements[1] as Expression);
  let { callee } = node;
  if (callee.type === 'ParenthesizedExpression') callee = callee.expression;
  return callee.type === 'ArrowFunctionExpression' && callee.body.type === 'BlockStatement'
    ? callee.body.body.filter(({ type }) => type === 'VariableDeclaration').flatMap(part => moduleLists(part))
    : [];
}

function markModules(name: string, script: string): string {
  const { program, errors } = parseSync(name, script, { sourceType: 'script' });
  if (errors.length) throw new Error(`${name}: ${errors[0].message}`);
  const functions = program.body
    .flatMap(statement => moduleLists(statement as Statement))
    .flatMap(({ properties }) => properties)
    .flatMap(each => (each.type === 'Property' && each.method && !each.value.async ? [each] : []));
  let marked = '';
  let done = 0;
  for (const { key, value } of functions) {
    marked += `${script.slice(done, key.end)}:(function${script.slice(value.start, value.end)})`;
    done = value.end;
  }
  return marked + script.slice(done);
}

export const eagerModules: RsbuildPlugin = {
  name: 'eager-modules',
  setup(api) {
    api.processAssets(
      { stage: 'optimize-inline', environments: ['pages'] },
      ({ assets, compilation, sources }) => {
        for (const [name, asset] of Object.entries(assets))
          if (name.endsWith('.js'))
            compilation.updateAsset(name, new sources.RawSource(markModules(name, String(asset.source()))));
      },
    );
  },
};
