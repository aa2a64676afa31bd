/** `npm test`: everything that has to hold before a change lands, on a machine that has only Node.js. */
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { findChromium } from './chromium.mjs';
import { findWebKit, webKitPackages } from './webKit.mjs';

const root = path.resolve(import.meta.dirname, '..');
/** Takes the reports, and whatever the tests and their browsers put aside. */
const temporary = mkdtempSync(path.join(tmpdir(), 'test-'));
process.env.TMPDIR = temporary;
/** A running `npm start` serves `dist/`, which a build empties first. */
process.env.DIST ||= '.build-test';
let passed = 0;
let failed = 0;

/** The line with which the test runner ends a file. */
const endedFile = /^ [✓❯] .*/gmu;

/** Shows at once what test files have ended, and the rest only if something failed. */
function run(name, command, args) {
  const started = Date.now();
  return new Promise(resolve => {
    const child = spawn(command, args, {
      cwd: root,
      env: { ...process.env, NO_COLOR: '1' },
      shell: process.platform === 'win32',
    });
    let output = '';
    let shown = 0;
    for (const stream of [child.stdout, child.stderr])
      stream.setEncoding('utf8').on('data', data => {
        output += data;
        const whole = output.lastIndexOf('\n') + 1;
        for (const [line] of output.slice(shown, whole).matchAll(endedFile)) console.log(line);
        shown = whole;
      });
    child.on('error', error => {
      output += error;
      resolve(false);
    });
    child.on('close', code => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${seconds}s)`);
      if (code !== 0) console.log(output);
      resolve(code === 0);
    });
  });
}

async function check(name, ...command) {
  const [program, ...args] = command;
  if (await run(name, program, args)) passed += 1;
  else failed += 1;
}

const isOf = status => result => result.status === status;

/** Counts a file's tests, and names those that passed at a second try. */
function count({ name, assertionResults }) {
  passed += assertionResults.filter(isOf('passed')).length;
  failed += assertionResults.filter(isOf('failed')).length;
  for (const { status, fullName, failureMessages } of assertionResults)
    if (status === 'passed' && failureMessages?.length)
      console.log(
        `! passed only when tried again: ${path.relative(root, name)}: ${fullName}\n${failureMessages[0]}`,
      );
}

/**
 * Who drives a browser on a busy machine fails at times by nobody's fault. So the files in which something failed
 * get another go when all others have ended, with room around them; what fails then has failed.
 */
async function test(name, projects, only = [], isLastGo = false) {
  const report = path.join(temporary, `${name}.json`);
  console.log(`… ${name}`);
  const ok = await run(name, 'npx', [
    ...['vitest', 'run', ...only],
    ...projects.flatMap(project => ['--project', project]),
    ...['--reporter=default', '--reporter=json', `--outputFile=${report}`],
    ...(isLastGo ? ['--maxWorkers=25%'] : []),
  ]);
  const files = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')).testResults : [];
  const broken = files.filter(isOf('failed'));
  // An error outside any test breaks no file, so it may have been in each.
  const again = ok || isLastGo ? [] : broken.length ? broken : files;
  files.filter(file => !again.includes(file)).forEach(count);
  const names = again.map(file => file.name);
  if (again.length) await test(`${name}, again`, projects, names, true);
  // Nor has a file that doesn't load a test to count.
  else if (!ok && !broken.some(file => file.assertionResults.some(isOf('failed')))) failed += 1;
}

/**
 * Writing, selecting, the clipboard, tables, tasks, locked text and undo of both editors, and clips: where browsers
 * differ most.
 */
const unitsInWebKit = [
  ...['writing', 'keymaps', 'typedPatterns'].map(name => `src/kordo/shell/editor/${name}.test.ts`),
  'src/kordo/clipboard/clipboard.test.ts',
  'src/kordo/text/',
  ...['callout/callout', 'crypt/lockedText', 'links/links', 'menus/blocks', 'menus/keptContent'].map(
    name => `src/kordo/${name}.test.ts`,
  ),
  'src/kordo/tables/plain/plainTables.test.ts',
  ...['writing', 'editing', 'lists', 'steps'].map(name => `src/dravo/shell/editor/${name}.test.ts`),
  ...['deleting', 'acrossLines', 'blanks'].map(name => `src/dravo/commands/editing/${name}.test.ts`),
  ...['clipboard/rememberedSelection', 'clipboard/clipboard', 'crypt/crypt'].map(
    name => `src/dravo/content/${name}.test.ts`,
  ),
  ...['todos/todo', 'commands/search/search', 'commands/formatting/formatting', 'tables/tables'].map(
    name => `src/dravo/${name}.test.ts`,
  ),
  'src/clipper/serializer/',
  // Random rows of edits.
  '.property.test.ts',
];

function installOnDebian(...packages) {
  if (process.getuid?.() !== 0 || !existsSync('/etc/debian_version')) return;
  const install = ['install', '-y', '--no-install-recommends', ...packages];
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  for (const args of [['update', '-qq'], install]) spawnSync('apt-get', args, { stdio: 'inherit', env });
}

function prepareBrowsers() {
  if (!findChromium()) installOnDebian('chromium', 'fonts-noto-cjk');
  if (!findWebKit()) installOnDebian(...webKitPackages);
  if (findChromium()) return;
  console.error('The tests need a browser: install Chromium or Chrome, or name its program in CHROMIUM.');
  process.exit(1);
}

if (!existsSync(path.join(root, 'node_modules/.package-lock.json')))
  spawnSync('npm', ['ci'], { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' });
prepareBrowsers();

console.log('… types, format, rules, the build, and npm start on a fresh clone');
await Promise.all([
  check('types', 'npx', 'tsc'),
  check('format and lint', 'npx', 'biome', 'check'),
  check('import rules', 'node', 'scripts/check-imports.mjs'),
  check('callers', 'node', 'scripts/check-callers.mjs'),
  check('build', 'npx', 'rsbuild', 'build'),
  check('npm start on a fresh clone', 'node', 'scripts/try-start.mjs'),
]);
// One after the other: side by side they starve each other.
await test('units', ['unit', 'node']);
await test('pages', ['e2e']);
if (findWebKit()) await test('WebKit', ['webkit', 'webkit-unit'], ['e2e/webKit/', ...unitsInWebKit]);
else console.log(`- WebKit: left out, as it needs Debian's ${webKitPackages.join(' and ')}`);

try {
  rmSync(temporary, { recursive: true, maxRetries: 5 });
} catch {
  // A browser that is still closing holds a file.
}
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed ? 1 : 0;
