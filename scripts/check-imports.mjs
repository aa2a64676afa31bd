/**
 * The house rules for imports, be it of code, types, style sheets or workers: floors only look down, programs
 * don't know each other, nothing in `src` uses what lies outside it, and no import cycles (types aside).
 */
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseSync, Visitor } from 'oxc-parser';
import { floors } from './floors.mjs';

/**
 * Tried in this order, the empty one first, so a specifier that already names its file wins.
 */
const extensions = ['', '.ts', '.tsx', '.d.ts', '/index.ts', '/index.tsx'];
export const isTestCode = file => /\.test\.tsx?$|\/testing\//.test(file);

/** A file that lies in no room of its program stands above them all. */
function place(file) {
  // `src/kordo/base/b.ts` gives program `kordo` and room `base`; `src/clipper/a.ts` leaves `rest`
  // empty and gets floor 8, one above clipper's last room at 7.
  const [, program, room, ...rest] = file.split('/');
  const rooms = floors[program] ?? [];
  if (!rest.length) return { program, room: '', floor: rooms.length };
  // A room that the table doesn't know gets -1, which `checkImports` reports.
  return { program, room, floor: rooms.findIndex(floor => floor.includes(room)) };
}

/**
 * Returns the first rule broken, or undefined if none is. Floor numbers count from each program's
 * own ground, so they are compared only once both files are known to share a program.
 */
function complaint(file, target) {
  if (!file.startsWith('src/')) return;
  if (!target.startsWith('src/')) return 'nothing in src uses what lies outside it';
  if (isTestCode(target) && !isTestCode(file)) return 'only tests use what is there for tests';
  const from = place(file);
  const to = place(target);
  if (to.program === 'common') return;
  if (from.program === 'common') return 'common knows no program';
  if (from.program !== to.program) return 'a program never imports another';
  // A room is tested in its whole program.
  if (from.room === to.room || isTestCode(file)) return;
  if (to.floor > from.floor) return 'floors only look down';
  if (to.floor === from.floor) return 'rooms of one floor meet below, or above where they are put together';
}

function scriptImports(file, source) {
  const found = [];
  const add = (name, isType = false) => {
    // Of a template literal only the text before its first placeholder counts; a specifier held in
    // a variable is dropped.
    const specifier = name?.type === 'TemplateLiteral' ? name.quasis[0].value.cooked : name?.value;
    if (typeof specifier === 'string') found.push({ specifier, isType });
  };
  const declaration = ({ source: name, importKind, exportKind, specifiers = [] }) => {
    // `every` is true of an empty list, so the length check keeps `import './b'`, which has no
    // specifiers, from passing as a type.
    const onlyTypes = specifiers.every(one => (one.importKind ?? one.exportKind) === 'type');
    add(name, (importKind ?? exportKind) === 'type' || (specifiers.length > 0 && onlyTypes));
  };
  new Visitor({
    ImportDeclaration: declaration,
    ExportNamedDeclaration: declaration,
    ExportAllDeclaration: declaration,
    ImportExpression: node => add(node.source),
    TSImportType: node => add(node.source, true),
    CallExpression: ({ callee, arguments: [name] }) => callee.name === 'require' && add(name),
    NewExpression: ({ callee, arguments: [name, base] }) =>
      callee.name === 'URL' && base?.object?.type === 'MetaProperty' && add(name),
  }).visit(parseSync(file, source).program);
  return found;
}

function sheetImports(source) {
  const rules = source.replace(/\/\*[\s\S]*?\*\//g, '');
  // A sheet's bare `b.css` is relative to the sheet, so it gets the `./` without which `resolve`
  // would skip it.
  return [...rules.matchAll(/(?:(?:@import|\bfrom)\s*['"]|\burl\(\s*['"]?)([^'")]+)/g)].map(([, name]) => ({
    specifier: name.startsWith('.') ? name : `./${name}`,
    isType: false,
  }));
}

/**
 * Gives the file's path from the root, or undefined if the specifier has no leading dot or no file
 * is found. A query such as `?url` is cut off first.
 */
export function resolve(root, file, specifier) {
  if (!specifier.startsWith('.')) return;
  const base = path.posix.join(path.posix.dirname(file), specifier.replace(/\?.*$/, ''));
  // The compiler and the bundler both take `a.js` for `a.ts`.
  return [base, base.replace(/\.jsx?$/, '')]
    .flatMap(stem => extensions.map(extension => stem + extension))
    .find(name => existsSync(path.join(root, name)) && statSync(path.join(root, name)).isFile());
}

/**
 * Walks depth first. `trail` holds the files from the start to the current one, so meeting one of
 * them again closes a cycle: with a -> b -> a, the trail [a, b] yields [a, b, a]. A file enters
 * `done` after its targets, and isn't walked again.
 */
function cyclesIn(graph) {
  const cycles = [];
  const done = new Set();
  const trail = [];
  const visit = file => {
    if (trail.includes(file)) cycles.push([...trail.slice(trail.indexOf(file)), file]);
    else if (!done.has(file)) {
      trail.push(file);
      for (const target of graph.get(file) ?? []) visit(target);
      trail.pop();
      done.add(file);
    }
  };
  for (const file of graph.keys()) visit(file);
  return cycles;
}

/**
 * Top folders that don't exist are left out. Paths get forward slashes on every platform, as the
 * rules compare prefixes such as `src/`.
 */
export function sourceFiles(root) {
  return ['src', 'host', 'e2e', 'bench', 'scripts']
    .filter(top => existsSync(path.join(root, top)))
    .flatMap(top =>
      readdirSync(path.join(root, top), { recursive: true }).map(
        name => `${top}/${name.split(path.sep).join('/')}`,
      ),
    )
    .filter(name => /\.(tsx?|m?js|css)$/.test(name) && statSync(path.join(root, name)).isFile());
}

export function checkImports(root) {
  const files = sourceFiles(root);
  const graph = new Map();
  // A set, as several files of one room without a floor would each add the same line.
  const problems = new Set();
  for (const file of files) {
    const { program, room, floor } = place(file);
    if (file.startsWith('src/') && program !== 'common' && floor < 0)
      problems.add(`src/${program}/${room} has no floor in scripts/floors.mjs`);
    const source = readFileSync(path.join(root, file), 'utf8');
    graph.set(file, []);
    for (const { specifier, isType } of file.endsWith('.css')
      ? sheetImports(source)
      : scriptImports(file, source)) {
      const target = resolve(root, file, specifier);
      if (!target) continue;
      // A type import leaves no edge and so closes no cycle, but the rules below still judge it.
      if (!isType) graph.get(file).push(target);
      const rule = complaint(file, target);
      if (rule) problems.add(`${file} -> ${target}: ${rule}`);
    }
  }
  return [...problems, ...cyclesIn(graph).map(cycle => `import cycle: ${cycle.join(' -> ')}`)];
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const problems = checkImports(process.cwd());
  for (const problem of problems) console.error(problem);
  console.log(
    problems.length ? `${problems.length} imports break the house rules` : 'imports keep the house rules',
  );
  process.exitCode = problems.length ? 1 : 0;
}
