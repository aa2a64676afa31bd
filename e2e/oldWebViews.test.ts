/** The built files keep to what Chrome 90 and Safari 15 can read and do. */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { parse } from 'acorn';
import postcss, { type AtRule, type Declaration } from 'postcss';
import { expect, onTestFinished, test } from 'vitest';
import { launch } from './browser.ts';
import { startHostApp } from './hostApp.ts';

const dist = path.resolve(process.env.DIST ?? 'dist');
const built = (ending: string) =>
  (readdirSync(dist, { recursive: true }) as string[])
    // The app fills the boot scripts in before they are scripts.
    .filter(name => name.endsWith(ending) && !name.includes('_local'))
    .map(name => ({ name, text: readFileSync(path.join(dist, name), 'utf8') }));

const found = (pattern: RegExp, files: ReturnType<typeof built>) =>
  files.flatMap(({ name, text }) =>
    [...text.matchAll(pattern)].map(
      ({ index }) => `${name}: ${text.slice(Math.max(0, index - 50), index + 50)}`,
    ),
  );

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
  const refused = built('.js').flatMap(({ name, text }) => {
    try {
      // Of that year they know fields of classes, but neither `static {` nor `#name in`.
      const words = tokensOf(text).join(' ');
      return /static \{|privateId in /.exec(words)?.map(syntax => `${name}: ${syntax}`) ?? [];
    } catch (error) {
      return `${name}: ${error}`;
    }
  });
  expect(refused).toEqual([]);
});

test('no regular expression looks behind', () => {
  expect(found(/\(\?<[=!]/g, built('.js'))).toEqual([]);
});

test('scripts call nothing newer than what is filled in', () => {
  const newer =
    /\.(?:toSorted|toReversed|toSpliced|isWellFormed|checkVisibility|showPopover|isSubsetOf)\(|\b(?:Object\.groupBy|Map\.groupBy|URL\.canParse|URL\.parse|AbortSignal\.any|Promise\.withResolvers|Array\.fromAsync)\(/g;
  expect(found(newer, built('.js'))).toEqual([]);
});

test('the clipper, for which nothing is filled in, does without', () => {
  const filledIn = /\.(?:at|findLast|findLastIndex|randomUUID)\(|\b(?:Object\.hasOwn|structuredClone)\(/g;
  const scripts = built('.js').filter(({ name }) => name.startsWith('clipper'));
  expect(found(filledIn, scripts)).toEqual([]);
});

test('styles need nothing newer, unless they ask for it first', () => {
  const problems: string[] = [];
  const isAsked = ({ parent }: Pick<Declaration, 'parent'>): boolean =>
    parent !== undefined && ((parent as unknown as AtRule).name === 'supports' || isAsked(parent as never));
  for (const { name, text } of built('.css'))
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
  const [app, browser] = [await startHostApp('host/samples'), await launch()];
  onTestFinished(async () => {
    await browser.close();
    app.stop();
  });
  const tab = await browser.newPage({ viewport: { width: 1500, height: 900 } });
  await tab.addInitScript(() => {
    if (!location.pathname.startsWith('/pages/')) return;
    const newer: [object, string][] = [
      [Array.prototype, 'at findLast findLastIndex toSorted toReversed toSpliced with'],
      [String.prototype, 'at'],
      [Object, 'hasOwn groupBy'],
      [Promise, 'withResolvers'],
      [URL, 'canParse parse'],
      [AbortSignal, 'timeout any'],
      [AbortSignal.prototype, 'throwIfAborted'],
      [Crypto.prototype, 'randomUUID'],
      [CanvasRenderingContext2D.prototype, 'roundRect'],
      [
        window,
        'structuredClone OffscreenCanvas requestIdleCallback cancelIdleCallback reportError BroadcastChannel',
      ],
    ];
    for (const [owner, names] of newer)
      for (const name of names.split(' ')) Reflect.deleteProperty(owner, name);
    Object.defineProperty(window, 'localStorage', { value: null });
  });
  const shown = tab.frameLocator('.device iframe');
  const show = async (program: string, selector: string) => {
    await tab.getByRole('combobox', { name: 'Program' }).selectOption(program);
    await shown.locator(selector).first().waitFor();
  };
  await tab.goto(`${app.address}#sample-blocks`);
  await show('kordo', 'vq-note .kordo-block');
  await show('dravo', 'vq-note:not(.ProseMirror) :text("Running text")');
  await show('media', ':text("Transcript")');
  await show('mindmap', '.node__content-text');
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
  if (/^(?:translate|rotate|scale)$/.test(prop)) return true;
  if (!/color-mix|oklch|light-dark|\d(?:[dsl]vh|lh|cq[whib])\b|subgrid/.test(value)) return false;
  // A value with a variable is read too late for an older one to take its place.
  const hasOlder = parent?.some(other => other !== declaration && (other as Declaration).prop === prop);
  return !hasOlder || value.includes('var(');
}
