/*
 * Checks the reading of styles on plain strings, without building a page: declarations, addresses
 * made absolute for one rule or a whole sheet, and what selectors weigh and end in. The tables
 * pair an input with its exact result, so a change in quoting or escaping shows up here. The tests
 * share nothing but one short data address and can run in any order.
 */
import { expect, test } from 'vitest';
import { parseCssText, reconstituteUrl } from './cssText';
import { preProcessStyle } from './StyleSheetCollection';
import { getSelectorSpecificity, namesIn, splitSelectorList } from './selectors';

const data = 'data:image/png;base64,iVBO=';

test.each([
  [`color: red; background: url(${data}) 0 0`, { color: 'red', background: `url(${data}) 0 0` }],
  ['COLOR : Red;; top', { color: 'Red' }],
  ['color: red; top: 0; color: blue', { color: 'blue', top: '0' }],
  [`background:url(http://a.test/b/${data})`, { background: `url(${data})` }],
  ['background:url("//a.test/x.png")', { background: 'url(http://a.test/x.png)' }],
  ['background:url(/x?a=1&amp;b=2&c)', { background: 'url(/x?a=1&b=2&c)' }],
  [
    'background: url("data:image/svg+xml,<g a=\\"b(9)\\"/>"); top: 1px',
    { background: `url('data:image/svg+xml,<g a="b(9)"/>')`, top: '1px' },
  ],
  ['content: "a;b)"; top: 1px', { content: '"a;b)"', top: '1px' }],
  [
    'background-color: red; background-position: 0px 50%; background-repeat: initial initial',
    { background: '0' },
  ],
])('parses %s', (text, declarations) => {
  // An object compares without regard to order, so this doesn't check the order of the
  // declarations.
  expect(Object.fromEntries(parseCssText(text))).toEqual(declarations);
});

test.each([
  ['x.png', "url('http://a.test/css/x.png')"],
  ['/x.png', "url('http://a.test/x.png')"],
  ['//b.test/x.png', "url('http://b.test/x.png')"],
  ['HTTP://b.test/x.png', "url('HTTP://b.test/x.png')"],
  [data, `url('${data}')`],
])('makes %s absolute', (address, url) => {
  // The base has slashes after its ? and # on purpose: cutting at the last slash of the whole
  // address would give a wrong folder.
  expect(reconstituteUrl('http://a.test/css/main.css?from=/x/#/y', address)).toBe(url);
});

test('a sheet from another folder brings its addresses along', () => {
  const css = 'a{background:url(i/x.png)} b{background:url( "/y.png" )}';
  expect(preProcessStyle(css, 'http://cdn.test/t/a.css', 'http://a.test/x/')).toBe(
    "a{background:url('http://cdn.test/t/i/x.png')} b{background:url('http://cdn.test/y.png')}",
  );
  // Sheet and page lie in the same folder here, so relative addresses already hold and the text
  // must come back unchanged.
  expect(preProcessStyle(css, 'http://a.test/x/a.css', 'http://a.test/x/page.html')).toBe(css);
});

// An id counts 65536, a class, attribute or pseudo-class 256, a type or pseudo-element 1: `#main
// .title a` is 65536 + 256 + 1 = 65793. `:is` and `:not` count as their strongest argument,
// `:where` as nothing.
test.each([
  ['div', 1],
  ['a:hover', 257],
  ['ul li:first-child', 258],
  ['li::before', 2],
  ['#main .title a', 65793],
  ['*', 0],
  ['a[href="x y.z"]', 257],
  ['div > p', 2],
  [':is(#a, .b) i', 65537],
  [':where(#a) i', 1],
  ['li:not(.a, b)', 257],
])('the specificity of %s', (selector, score) => {
  expect(getSelectorSpecificity(selector)).toBe(score);
});

test('selectors are found by what they end in', () => {
  expect(splitSelectorList('a, b:is(.c, .d), [x="e,f"]')).toEqual(['a', 'b:is(.c, .d)', '[x="e,f"]']);
  const selectors = [
    '#a .B',
    'ul > li:first-child',
    'p.x#y',
    ':not(.z)',
    'a:is(.b .c)',
    '.a ~ *',
    '.md\\:w-1\\/2',
  ];
  // The key comes from the last compound alone, an id before a class before a type. It is empty
  // where that compound names nothing an element must have, as with `:not(.z)` or `*`.
  expect(selectors.map(selector => namesIn(selector).key)).toEqual([
    '.b',
    'li',
    '#y',
    '',
    'a',
    '',
    '.md:w-1/2',
  ]);
  expect(namesIn('.A > p.b\\:c:not(.d)').classes).toEqual(['a', 'b:c']);
  // An escape by number ends with a blank of its own.
  expect(namesIn('.\\31 0 p')).toEqual({ key: '', classes: [] });
});

test('long values are read, also broken ones', () => {
  const address = 'data:'.repeat(100_000);
  expect(parseCssText(`background:url(${address})`).get('background')).toBe(`url(${address})`);
  // The brackets never close, so the semicolon splits nothing, and without a colon no declaration
  // is left.
  expect(parseCssText(`${'url('.repeat(100_000)};${'"'.repeat(99_999)}`).size).toBe(0);
});
