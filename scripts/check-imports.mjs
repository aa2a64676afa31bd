/**
 * The house rules for imports: floors only look down, programs don't know each other, nothing in
 * `src` uses `host`, and no import cycles (types aside).
 */
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';

const extensions = ['', '.ts', '.tsx', '.d.ts', '/index.ts', '/index.tsx'];

/** [program, floor, room]: a module may use its own room, and rooms on a lower floor of its program. */
function place(file) {
  const [top, program, room] = file.split('/');
  if (top !== 'src') return { program: top, floor: 9, room: top };
  if (program === 'common') return { program, floor: 0, room: program };
  if (!['kordo', 'dravo', 'mindmap'].includes(program)) return { program, floor: 2, room: program };
  const floor = { base: 1, shell: 3, page: 3 }[room] ?? 2;
  return { program, floor, room: `${program}/${room}` };
}

function complaint(file, target) {
  const from = place(file);
  const to = place(target);
  if (from.program === to.program && from.room === to.room) return;
  if (!file.startsWith('src/')) return;
  if (!target.startsWith('src/')) return 'nothing in src uses what lies outside it';
  if (to.program === 'common') return;
  if (from.program === 'common') return 'common knows no program';
  if (from.program !== to.program) return 'a program never imports another';
  // A feature is tested in the whole program.
  if (/\.test\.tsx?$/.test(file) && target.includes('/testing/')) return;
  if (to.floor > from.floor) return 'floors only look down';
  if (to.floor === from.floor) return 'features meet in base, or in the shell that puts them together';
}

const statement =
  /^[ \t]*(?:import|export)\s+(?!type[\s{*])(?:[\w*{][^;'"`]*?\sfrom\s*)?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]\s*\)/gm;
const onlyTypes = /^[ \t]*(?:import|export)\s*\{\s*(?:type\s+[\w$]+(?:\s+as\s+[\w$]+)?\s*,?\s*)+\}\s*from/;

export function importsOf(source) {
  const code = source.replace(/\/\*[\s\S]*?\*\//g, '').replace(/^\s*\/\/.*$/gm, '');
  return [...code.matchAll(statement)].filter(m => !onlyTypes.test(m[0])).map(m => m[1] ?? m[2]);
}

function resolve(root, file, specifier) {
  if (!specifier.startsWith('.')) return;
  const base = path.join(path.dirname(file), specifier.replace(/\?.*$/, ''));
  const found = extensions
    .map(extension => base + extension)
    .find(
      candidate => existsSync(path.join(root, candidate)) && statSync(path.join(root, candidate)).isFile(),
    );
  return found?.split(path.sep).join('/');
}

export function checkImports(root) {
  const files = ['src', 'host', 'e2e', 'bench'].flatMap(top =>
    existsSync(path.join(root, top))
      ? readdirSync(path.join(root, top), { recursive: true })
          .map(name => `${top}/${name}`)
          .filter(name => /\.(ts|tsx)$/.test(name))
      : [],
  );
  const graph = new Map();
  const problems = [];
  for (const file of files) {
    const targets = importsOf(readFileSync(path.join(root, file), 'utf8'))
      .map(specifier => resolve(root, file, specifier))
      .filter(Boolean);
    if (!/\.test\.tsx?$/.test(file)) graph.set(file, targets);
    for (const target of targets) {
      const rule = complaint(file, target);
      if (rule) problems.push(`${file} -> ${target}: ${rule}`);
    }
  }

  const done = new Set();
  const trail = [];
  const visit = file => {
    const at = trail.indexOf(file);
    if (at >= 0) {
      problems.push(`import cycle: ${[...trail.slice(at), file].join(' -> ')}`);
      return;
    }
    if (done.has(file)) return;
    trail.push(file);
    for (const target of graph.get(file) ?? []) visit(target);
    trail.pop();
    done.add(file);
  };
  for (const file of graph.keys()) visit(file);
  return problems;
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const problems = checkImports(process.cwd());
  for (const problem of problems) console.error(problem);
  console.log(
    problems.length ? `${problems.length} imports break the house rules` : 'imports keep the house rules',
  );
  process.exitCode = problems.length ? 1 : 0;
}
