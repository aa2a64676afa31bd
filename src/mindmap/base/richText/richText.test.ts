/*
 * Holds the reader and the writer of rich text to each other: html goes through readDocument, the
 * result through writeRichText, and the html and plain text that come out are compared. Fixed
 * cases pin the exact output, and one feeds written html back in to show that it no longer
 * changes. Random nestings then check that letters keep their order, whatever becomes of the
 * elements around them.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { readDocument } from './readRichText';
import { writeRichText } from './writeRichText';

/**
 * The comparisons are exact, so quotes, blank and semicolon must stand just as the writer puts
 * them.
 */
const p = (inner: string) => `<p style='margin: 0;'>${inner}</p>`;

test('marks nest with the font size outermost, and stay so', () => {
  const html = '<p><span style="font-size:16px;color:red"><em><strong>a</strong></em></span></p>';
  const written = p(
    "<span style='font-size: 16px'><span style='color: red'><em><strong>a</strong></em></span></span>",
  );
  expect(writeRichText(readDocument(html)).html).toBe(written);
  // This pass starts from two nested spans where the first had one with both styles: a note must
  // not change each time it is read and written.
  expect(writeRichText(readDocument(written)).html).toBe(written);
});

// A row is a name, the html read, the html written and the plain text. In the plain text a line
// feed parts paragraphs, while items of a list run together.
test.each([
  ['an empty document', '', p('<br>'), ''],
  [
    'characters of markup',
    '<p>a &amp; &lt;b&gt; "c"</p>',
    p('a &amp; &lt;b&gt; &quot;c&quot;'),
    'a & <b> "c"',
  ],
  ['a line break inside a paragraph', '<p>a<br>b</p>', p('a<br>b'), 'a\nb'],
  ['an empty line at the end', '<p>a<br><br></p><p>b</p>', p('a<br><br>') + p('b'), 'a\n\nb'],
  ['a style sheet', '<p>a<style>p { color: red }</style></p>', p('a'), 'a'],
  ["the browser's filler at the end", '<p>a<br></p>', p('a'), 'a'],
  ['an empty line with a line feed', '<p>\n</p><p>a</p>', p('<br>') + p('a'), '\na'],
  ['a b element, which is no mark', '<p><b>x</b></p>', p('x'), 'x'],
  ['a strong text outside any block', '<strong>x</strong>', p('x'), 'x'],
  [
    'a line outside any block',
    'a <strong>b</strong> c<p>d</p>e',
    p('a <strong>b</strong> c') + p('d') + p('e'),
    'a b c\nd\ne',
  ],
  ['lines of another program', '<div>a</div><div><div>b</div>c</div>', p('a') + p('b') + p('c'), 'a\nb\nc'],
  [
    'alignment of a heading',
    '<h2 style="text-align:center">x</h2>',
    `<h2 style='margin: 0;text-align: center;'>x</h2>`,
    'x',
  ],
  [
    'a list and a paragraph',
    '<ul><li>a</li><li>b</li></ul><p>c</p>',
    `<ul><li style='margin: 0;'>a</li><li style='margin: 0;'>b</li></ul>${p('c')}`,
    'ab\nc',
  ],
  [
    'text beside a list',
    '<ul>\n<li>a<ul><li>b</li></ul></li>\n</ul>',
    `<ul><li style='margin: 0;'>${p('a')}<ul><li style='margin: 0;'>b</li></ul></li></ul>`,
    'ab',
  ],
  [
    'text before and behind a paragraph in an item',
    '<ul><li>a<p>b</p>c</li></ul>',
    `<ul><li style='margin: 0;'>${p('a')}${p('b')}${p('c')}</li></ul>`,
    'abc',
  ],
  ['a link without text', '<p>a<a href="x"></a></p>', p('a<br>'), 'a'],
  ['a link with quotes in its address', `<p><a href="a'b">x</a></p>`, p(`<a href='a&#39;b'>x</a>`), 'x'],
])('reads and writes %s', (_, html, written, plain) => {
  expect(writeRichText(readDocument(html))).toEqual({ html: written, plain });
});

/**
 * A question mark holds the place of a letter. Tags nest without regard to what html allows, such
 * as a paragraph in a paragraph, which the parser then takes apart.
 */
const nested = fc.letrec<{ node: string }>(tie => ({
  node: fc.oneof(
    { maxDepth: 4 },
    fc.constantFrom('?', '?', '? ', '<br>'),
    fc
      .tuple(
        fc.constantFrom('p', 'div', 'h1', 'ul', 'ol', 'li', 'blockquote', 'strong', 'span', 'a'),
        fc.array(tie('node'), { minLength: 1, maxLength: 4 }),
      )
      .map(([tag, inner]) => `<${tag}>${inner.join('')}</${tag}>`),
  ),
})).node;

test('all letters are read and written in their order, however their elements nest', () => {
  const lettersOf = (text: string | null) => (text ?? '').replace(/\s/g, '');
  // The input is measured after parsing as well, so what the parser itself moves counts for
  // neither side.
  const lettersIn = (html: string) =>
    lettersOf(new DOMParser().parseFromString(html, 'text/html').body.textContent);
  fc.assert(
    fc.property(fc.array(nested, { minLength: 1, maxLength: 4 }), parts => {
      let count = 0;
      // Letters count up from 0x4e00, afresh for each run: no two are alike, so one that is
      // swapped, lost or doubled shows.
      const html = parts.join('').replaceAll('?', () => String.fromCodePoint(0x4e00 + count++));
      const { html: written, plain } = writeRichText(readDocument(html));
      expect([lettersIn(written), lettersOf(plain)]).toEqual([lettersIn(html), lettersIn(html)]);
    }),
    { numRuns: 300 },
  );
});
