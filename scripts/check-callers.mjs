/**
 * A function or value that nothing calls is work for whoever reads on. What the pages' documented interface
 * names stays without a caller too: those names stand in `offeredNames.txt`, and no new one joins them by itself.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseSync, Visitor } from 'oxc-parser';
import { isTestCode, resolve, sourceFiles } from './check-imports.mjs';

const nameOf = node => node.name ?? node.value;

/** The names that a file exports, types aside, and what it takes from other files. */
function readNames(file, source) {
  const exported = [];
  const taken = [];
  const declare = ({ declaration }) => {
    if (/^TS|^ClassDeclaration$/.test(declaration?.type ?? 'TS')) return;
    for (const { id } of declaration.declarations ?? [declaration])
      if (id.type === 'Identifier') exported.push(id.name);
  };
  const { program } = parseSync(file, source);
  new Visitor({
    ImportDeclaration({ source: from, specifiers }) {
      for (const { type, imported } of specifiers)
        taken.push({ from: from.value, name: type === 'ImportSpecifier' ? nameOf(imported) : '*' });
    },
    ExportNamedDeclaration(node) {
      declare(node);
      for (const { local } of node.source ? node.specifiers : [])
        taken.push({ from: node.source.value, name: nameOf(local) });
    },
    ExportAllDeclaration: ({ source: from }) => taken.push({ from: from.value, name: '*' }),
    ImportExpression: ({ source: from }) => from.value && taken.push({ from: from.value, name: '*' }),
  }).visit(program);
  return { exported, taken };
}

/** The exported functions and values of `src` that neither another file nor their own uses. */
export function findUncalled(root) {
  const files = sourceFiles(root).filter(name => !name.endsWith('.css') && !name.endsWith('.d.ts'));
  const used = new Set();
  const offers = [];
  // The build puts some modules in the place of others, and names them in its own files.
  const buildText = ['rsbuild.config.ts', ...files.filter(name => /^(scripts|host)\//.test(name))]
    .map(name => readFileSync(path.join(root, name), 'utf8'))
    .join('\n');
  for (const file of files) {
    const source = readFileSync(path.join(root, file), 'utf8');
    const { exported, taken } = readNames(file, source);
    for (const { from, name } of taken) used.add(`${resolve(root, file, from)} ${name}`);
    if (!file.startsWith('src/') || isTestCode(file)) continue;
    for (const name of exported) offers.push({ file, name, source });
  }
  return offers
    .filter(({ file, name, source }) => {
      if (used.has(`${file} ${name}`) || used.has(`${file} *`)) return false;
      const word = new RegExp(`(?<![\\w$])${name.replaceAll('$', '\\$')}(?![\\w$])`, 'g');
      return source.match(word).length < 2 && !word.test(buildText);
    })
    .map(({ file, name }) => `${file} ${name}`);
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const offered = readFileSync(new URL('./offeredNames.txt', import.meta.url), 'utf8').split('\n');
  const found = findUncalled(process.cwd());
  const fresh = found.filter(name => !offered.includes(name));
  const stale = offered.filter(name => name && !found.includes(name));
  for (const name of fresh) console.error(`${name}: nothing calls it`);
  for (const name of stale)
    console.error(`${name}: it is called now, or gone: take it from offeredNames.txt`);
  if (!fresh.length && !stale.length) console.log('everything has a caller');
  process.exitCode = fresh.length || stale.length ? 1 : 0;
}
