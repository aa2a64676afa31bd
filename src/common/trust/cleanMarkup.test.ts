/*
 * Checks both cleaners of markup and the filter for styles that they share. What runs, loads a
 * page or covers it must go from either kind of markup; a stored note otherwise keeps what it has,
 * while foreign markup is cut down to plain document formats unless a caller asks for more.
 */
import { describe, expect, test } from 'vitest';
import { inertDocument, parseInert } from '../dom/inertDocument';
import { cleanForeignMarkup, cleanStoredMarkup } from './cleanMarkup';
import { cleanStyle } from './noteStyles';

/**
 * Appending moves the nodes, so the fragment is empty afterwards.
 */
function markupOf(fragment: DocumentFragment): string {
  const holder = inertDocument.createElement('div');
  holder.append(fragment);
  return holder.innerHTML;
}

// Each row must give the same result with both cleaners, so it holds only what neither keeps or
// both do.
describe.each([
  ['foreign', cleanForeignMarkup],
  ['stored', cleanStoredMarkup],
])('%s markup', (_, clean) => {
  test.each([
    ['<p onclick="x()">a<script>x()</script></p>', '<p>a</p>'],
    ['<p>a<meta http-equiv="refresh" content="0;url=x"><base href="x"><style>p{}</style></p>', '<p>a</p>'],
    ['<form action="x"><p>a</p></form>', '<p>a</p>'],
    ['<a href=" java&#9;script:x()">a</a><a href="sms:1">b</a>', '<a>a</a><a href="sms:1">b</a>'],
    ['<p><iframe src="x"></iframe><object data="x"><param name="a">a</object></p>', '<p>a</p>'],
    ['<p class="vq-crypt" id="vq-tools" contenteditable="false" data-href="x">a</p>', '<p>a</p>'],
    ['<img name="querySelector" src="data:image/svg+xml,a">', '<img src="data:image/svg+xml,a">'],
    ['<p style="color:red;position:fixed;inset:0">a</p>', '<p style="color:red;">a</p>'],
    ['<p>a<svg><style><a title="</style><img src onerror=x()>"></a></style></svg></p>', '<p>a</p>'],
  ])('%s', (markup, cleaned) => expect(markupOf(clean(markup))).toBe(cleaned));
});

test.each([
  '<vq-crypt hint="pet: first dog " cipher="AES" length="128">AAAA</vq-crypt>',
  '<a name="location" hreflang=\'{"a":"x --> y</title>"}\' href="otherapp://x">a</a>',
  '<div style="--vq-data:\'a;b\';MARGIN:0 ;-x-clip:true;position:relative;background:url(cid:a)"> a </div>',
])('a stored note keeps %s', markup => {
  // The expected text goes through a parser as well, so that a difference can come only from the
  // cleaner.
  expect(markupOf(cleanStoredMarkup(markup))).toBe(parseInert(markup).innerHTML);
});

test('foreign markup fetches nothing by its styles, and a caller may ask for more', () => {
  const markup =
    '<p class="a" data-b="c" style="background:url(//x.test/a);color:red"><vq-todo></vq-todo></p>';
  // The declaration with the address is dropped as a whole, and its neighbour stays as written.
  expect(markupOf(cleanForeignMarkup(markup))).toBe('<p style="color:red"></p>');
  expect(markupOf(cleanForeignMarkup(markup, { tags: ['vq-todo'], attributes: ['class', 'data-*'] }))).toBe(
    '<p class="a" data-b="c" style="color:red"><vq-todo></vq-todo></p>',
  );
});

test.each(['-collapse: preserve', '-collapse: preserve-breaks', ': pre-line', ': break-spaces'])(
  'foreign text keeps its lines, however the browser says so: white-space%s',
  kept => {
    // Only the property's name and value are rewritten; the colon and the blank after it are
    // carried over, and the color before it is untouched.
    expect(markupOf(cleanForeignMarkup(`<p style="color:red;white-space${kept}">a\nb</p>`))).toBe(
      '<p style="color:red;white-space: pre-wrap">a\nb</p>',
    );
  },
);

// The browser resolves the escape in the first row, so it counts as "position". In the second, the
// quotes inside the comments make the splitter take everything as one piece, which is refused
// together with its color.
test.each([
  ['pos\\69tion:fixed;color:red', 'block', 'color:red'],
  ['color:red/*"*/;position:fixed;/*"*/', 'block', ''],
  ['box-shadow:0 0 0 9999px #fff;-webkit-transform:scale(99);width:5px', 'block', 'width:5px'],
  ['background:url("javascript:x()");color:red', 'block', 'color:red'],
  ['font:12px a;display:block;margin:-99px;--vq-a:1', 'text', 'font:12px a;--vq-a:1'],
] as const)('the style %s, for %s', (style, level, cleaned) => {
  expect(cleanStyle(style, { level })).toBe(cleaned);
});

test.each([
  ['a<svg><text>b</text><style>c</style></svg><math><mi>d</mi></math>', 'abd'],
  ['<svg><text>a</text><script>x()</script><g>b</g></svg><button>c</button>', 'abc'],
])('drawings and formulas leave their text where a caller wants it: %s', (markup, kept) => {
  // Scripts and styles still go with their text, since it is nothing to read.
  expect(markupOf(cleanStoredMarkup(markup, { keepsText: true }))).toBe(kept);
});
