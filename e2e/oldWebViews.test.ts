/** The built files keep to what Chrome 90 and Safari 15 can read and do. */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { parse } from 'acorn';
import type { Browser } from 'playwright';
import postcss, { type AtRule, type Declaration } from 'postcss';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { builtPage, launch } from './browser.ts';
import { startHostApp } from './hostApp.ts';
import { asWritten, newerNames, newerUses, oldNames } from './oldWebViews/newerUses.ts';
import { platformNames, removeNames } from './oldWebViews/platformNames.ts';

interface Source {
  name: string;
  text: string;
}

/**
 * The folder is read while this module loads, so the build has to be there before any test starts.
 */
const dist = path.resolve(process.env.DIST ?? 'dist');
/**
 * Names are relative to the folder and include subfolders: `name.startsWith('clipper')` below
 * means the top level of `dist`.
 */
const filesIn = (folder: string, pattern: RegExp) =>
  (readdirSync(folder, { recursive: true }) as string[])
    .filter(name => pattern.test(name))
    .map(name => ({ name, text: readFileSync(path.join(folder, name), 'utf8') }));

/** Scripts and styles that stand in the pages themselves; copies of a page count once. */
const inline = [...new Map(filesIn(dist, /\.html$/).map(page => [page.text, page])).values()].flatMap(
  ({ name, text }) =>
    [...text.matchAll(/<(script|style)([^>]*)>(.*?)<\/\1>/gs)].map(([, tag, attributes, inner]) => ({
      name: `${name}.${tag === 'style' ? 'css' : 'js'}`,
      text: inner,
      // One with a type waits until the page's script asks for it.
      runsAlone: tag === 'script' && !attributes.includes('type='),
    })),
);

const sheets = [...filesIn(dist, /\.css$/), ...inline.filter(({ name }) => name.endsWith('.css'))];
/**
 * A placeholder such as `${lang}` becomes `null`, which parses wherever a value may stand; left as
 * it is, it would be a syntax error.
 */
const scripts = [
  // The app fills the boot scripts in before they are scripts.
  ...filesIn(dist, /\.js$/).map(({ name, text }) => ({
    name,
    text: name.includes('_local') ? text.replace(/\$\{\w+\}/g, 'null') : text,
  })),
  ...inline.filter(({ name }) => name.endsWith('.js')),
];
const sources = filesIn('src', /\.tsx?$/).filter(({ name }) => !/\.test\.|\.d\.ts|testing/.test(name));

/**
 * Allowed in our sources and in the built scripts, but not in scripts that run alone. The names
 * are written as `asWritten` gives them.
 */
const harmless = [
  // Methods of our own: the scan knows no types.
  ...['#resize', '#getHTML'],
  // Asked for by another name.
  ...['cancelIdleCallback', '#requestFullscreen', '#exitFullscreen'],
];
/**
 * Allowed in the built scripts only, so our own sources are still told of when they use one of
 * these.
 */
const harmlessInLibraries = [
  // Methods of their own.
  ...['#intersection', '#bytes', '#getName', '#toHex'],
  // Asked for further away, or tried and caught.
  ...['trustedTypes', 'navigator.scheduling', 'EditContext', 'OffscreenCanvas'],
  // On paths that we never take: video textures and view transitions.
  ...['#requestVideoFrameCallback', '#cancelVideoFrameCallback', '#startViewTransition'],
];

let browser: Browser;
/** What this browser has and the oldest lack. */
let lacking: string[];
/**
 * This and `filledIn` hold names as a script writes them, such as `#toSorted`. `lacking` keeps the
 * owner, as in `Array#toSorted`, because `removeNames` must know which object to delete from.
 */
let newer: Set<string>;
let filledIn: string[];

beforeAll(async () => {
  browser = await launch();
  const page = await browser.newPage();
  // Some names are there only in a secure page.
  await page.route('https://blank.test/', route => route.fulfill({ body: '' }));
  await page.goto('https://blank.test/');
  const present = await page.evaluate(platformNames);
  newer = newerNames(present);
  // A name counts as lacking only if its written form is new as well. A method that some old class
  // already has under the same name stays, since the scan could not tell the two apart.
  lacking = present.filter(name => !oldNames.has(name) && newer.has(asWritten(name)));
  // Takes effect with the next navigation, ahead of the page's own scripts. Whatever
  // `platformNames` then finds again, the page must have filled in itself. This one page stands
  // for all the built ones.
  await page.addInitScript(removeNames, lacking);
  await page.goto(builtPage('math_mobile_preview'));
  filledIn = (await page.evaluate(platformNames)).filter(name => lacking.includes(name)).map(asWritten);
});
afterAll(() => browser.close());

/**
 * Gives one line for each use, and an empty list if there is none. `newer` is set in `beforeAll`,
 * so this can be called only from within a test. The line starts with the name and a space, which
 * the test of the scan relies on.
 */
function reliedOn(files: Source[], allowed: string[]): string[] {
  const refused = new Set([...newer].filter(name => !allowed.includes(name)));
  return files.flatMap(({ name: file, text }) =>
    newerUses(file, text, refused).map(({ name, near }) => `${name} in ${file}: ${near}`),
  );
}

/**
 * The pattern needs its `g` flag, or `matchAll` throws. `Math.max` is there because `slice` would
 * count a negative start from the end of the text.
 */
const found = (pattern: RegExp, files: Source[]) =>
  files.flatMap(({ name, text }) =>
    [...text.matchAll(pattern)].map(
      ({ index }) => `${name}: ${text.slice(Math.max(0, index - 50), index + 50)}`,
    ),
  );

/**
 * Keeps names as written and reduces every other token to its kind. A string that happens to
 * contain `static {` thus becomes just `string` and cannot be mistaken for syntax.
 */
function tokensOf(script: string): string[] {
  const tokens: string[] = [];
  parse(script, {
    ecmaVersion: 2022,
    onToken: ({ type, start, end }) =>
      tokens.push(type.label === 'name' ? script.slice(start, end) : type.label),
  });
  return tokens;
}

test('scripts have no newer syntax', () => {
  const refused = scripts.flatMap(({ name, text }) => {
    try {
      // Of that year they know fields of classes, but neither `static {` nor `#name in`.
      const words = tokensOf(text).join(' ');
      // `static { a(); }` reads `static { a ( ) ; }` and is found, while `static b = 1` reads
      // `static b = num` and is not. Without the `g` flag `exec` stops at the first find, which is
      // enough to name the script.
      return /static \{|privateId in /.exec(words)?.map(syntax => `${name}: ${syntax}`) ?? [];
    } catch (error) {
      // Syntax newer than the parser's `ecmaVersion` ends up here. It is recorded rather than
      // thrown, so one bad script does not hide the others.
      return `${name}: ${error}`;
    }
  });
  expect(refused).toEqual([]);
});

test('no regular expression looks behind', () => {
  // Safari 15 refuses a whole script for one such literal. Named groups such as `(?<year>` do not
  // match, as `=` or `!` has to follow. The search is in plain text, so strings and comments count
  // too.
  expect(found(/\(\?<[=!]/g, scripts)).toEqual([]);
});

test('our code relies on nothing newer than what is filled in', () => {
  expect(reliedOn(sources, [...filledIn, ...harmless])).toEqual([]);
});

test('nor do the built scripts, with their libraries', { timeout: 180_000 }, () => {
  expect(reliedOn(scripts, [...filledIn, ...harmless, ...harmlessInLibraries])).toEqual([]);
});

test("the clipper and the pages' own inline scripts, for which nothing is filled in, do without", () => {
  const alone = [
    ...scripts.filter(({ name }) => name.startsWith('clipper')),
    ...inline.filter(each => each.runsAlone),
  ];
  // Nothing is allowed here, not even the harmless names.
  expect(reliedOn(alone, [])).toEqual([]);
});

// The second column is the one name that must be told of, or nothing. Asking in one function does
// not cover its neighbour, but an `if` covers the functions inside it. Nothing in the last row
// asks first: it stays silent only because the page fills in both names.
test.each([
  ['new OffscreenCanvas(1, 1)', 'OffscreenCanvas'],
  ['new window.BroadcastChannel("a")', 'BroadcastChannel'],
  ['list.with(0, 1)', '#with'],
  ['new Set(a).union(b)', '#union'],
  ['links.filter(URL.canParse)', 'URL.canParse'],
  ['form.requestSubmit()', '#requestSubmit'],
  ['navigator.locks.request("a", b)', 'navigator.locks'],
  ['() => typeof requestIdleCallback; () => requestIdleCallback(a)', 'requestIdleCallback'],
  ['if ("requestIdleCallback" in window) later(() => requestIdleCallback(a))', ''],
  ['typeof OffscreenCanvas === "undefined" ? a : new OffscreenCanvas(1, 1)', ''],
  ['element.checkVisibility?.()', ''],
  ['list.at(-1); structuredClone(a)', ''],
])('the scan of `%s` tells of "%s"', (text, name) => {
  const told = reliedOn([{ name: 'planted.js', text }], filledIn);
  expect(told.map(line => line.split(' ')[0]).join()).toBe(name);
});

test('styles need nothing newer, unless they ask for it first', () => {
  const problems: string[] = [];
  const isAsked = ({ parent }: Pick<Declaration, 'parent'>): boolean =>
    parent !== undefined && ((parent as unknown as AtRule).name === 'supports' || isAsked(parent as never));
  for (const { name, text } of sheets)
    postcss.parse(text).walk(node => {
      const isNewer =
        (node.type === 'atrule' && /^(?:layer|container|scope)$/.test(node.name)) ||
        (node.type === 'rule' && /&|:has\(/.test(node.selector)) ||
        (node.type === 'decl' && needsNewer(node));
      if (isNewer && !isAsked(node)) problems.push(`${name}: ${String(node).slice(0, 100)}`);
    });
  expect(problems).toEqual([]);
});

test('every page shows its sample without the newer functions and without local storage', {
  timeout: 240_000,
}, async () => {
  const app = await startHostApp('host/samples');
  // Registered at once, so the app is stopped even when a later step fails.
  onTestFinished(() => app.stop());
  const tab = await browser.newPage({ viewport: { width: 1500, height: 900 } });
  // The script runs in every frame, and the path keeps it from the host's own page. `removeNames`
  // goes in as its source text, so it must not use anything declared outside itself.
  await tab.addInitScript(`if (location.pathname.startsWith('/pages/')) {
    (${removeNames})(${JSON.stringify(lacking)});
    Object.defineProperty(window, 'localStorage', { value: null });
  }`);
  // A frame locator is looked up anew at each use, so it still holds after another program has
  // been loaded into the frame.
  const shown = tab.frameLocator('.device iframe');
  const show = async (program: string, selector: string) => {
    await tab.getByRole('combobox', { name: 'Program' }).selectOption(program);
    await shown.locator(selector).first().waitFor();
  };
  await tab.goto(`${app.address}#sample-blocks`);
  await show('kordo', 'vq-note .kordo-block');
  await show('dravo', 'vq-note:not(.ProseMirror) :text("Running text")');
  await show('media', ':text("Transcript")');
  // A note opens in the program that can show it.
  await tab.getByRole('button', { name: 'Four seasons' }).first().click();
  await shown.locator('.node__content-text').first().waitFor();
  await tab.getByRole('button', { name: 'Map or outline' }).click();
  await shown.locator('.outline__item').first().waitFor();
  await show('templates', ':text("My templates")');
  await show('graph', 'canvas');
  await tab.getByRole('combobox', { name: 'Program' }).selectOption('messages');
  await tab.getByRole('region', { name: 'Banner' }).waitFor();
  await tab.goto(`${app.address}pages/math_mobile_preview.html`);
  await tab.evaluate("VQ.execCommand('setup', {}); VQ.execCommand('insert', 'x^2')");
  await tab.locator('.katex').waitFor();
});

function needsNewer(declaration: Declaration): boolean {
  const { prop, value, parent } = declaration;
  if (prop === 'content-visibility' && value === 'auto') return true;
  if (prop === 'field-sizing') return true;
  if (prop.startsWith('overflow') && value.includes('clip')) return true;
  // Where the parent has no border, older browsers hand down a width of nothing.
  if (/^border.*-width$/.test(prop) && value === 'inherit') return true;
  if (/^(?:translate|rotate|scale)$/.test(prop)) return true;
  // Up to here a declaration counts whatever else its rule says; from here on an older value
  // beside it can save it. `100dvh` matches, `100vh` does not.
  if (!/color-mix|oklch|light-dark|\d(?:[dsl]vh|lh|cq[whib])\b|subgrid|anywhere/.test(value)) return false;
  // A value with a variable is read too late for an older one to take its place.
  const hasOlder = parent?.some(other => other !== declaration && (other as Declaration).prop === prop);
  // `height: 100vh; height: 100dvh` passes, since an older browser drops the second and keeps the
  // first. With `var(` in the newer value it would not pass.
  return !hasOlder || value.includes('var(');
}
