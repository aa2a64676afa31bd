/*
 * Pins down what the normaliser makes of irregular markup by comparing HTML strings. Each input is
 * parsed into a document of the structure schema, passed through `normalizeDoc` and serialised
 * with the same schema, so expected values are markup and not document trees. One table covers
 * markup that is made regular, the other markup that ends up whole in a `foreign-content` element,
 * and a last test covers sheer size.
 */
import { expect, test } from 'vitest';
import { parseInert } from '../../../common/dom/inertDocument';
import { markupStructureSchema } from './htmlStructureSchema';
import { normalizeDoc } from './markupNormalizer';
import { VqmlParser } from './vqmlParser';
import { VqmlSerializer } from './vqmlSerializer';

function normalize(html: string, forceForeign = false, checkStyles = false): string {
  // Whitespace is kept in full, so the parser doesn't collapse spaces before the normaliser sees
  // them.
  const doc = VqmlParser.fromSchema(markupStructureSchema).parse(parseInert(html), {
    preserveWhitespace: 'full',
  });
  const target = parseInert('');
  const { content } = normalizeDoc(doc, forceForeign, checkStyles);
  // The serialiser appends to `target`, which therefore has to start empty.
  VqmlSerializer.fromSchema(markupStructureSchema).serializeFragment(content, {}, target);
  return target.innerHTML;
}

// Rows hold a title, the input and the expected output. In the numbered lists, `start` carries the
// count across a split: a list from 3 with items a and b resumes at 3 + 2 = 5, the nested c not
// being counted.
test.each([
  [
    'an inline element shown as a block',
    '<span style="display:block;color:red">a</span>',
    '<div style="color:red">a</div>',
  ],
  ['a block shown inline', '<p style="display:inline">a</p>', 'a'],
  [
    'a badge in a line',
    '<p>a<span style="display:inline-block">b</span></p>',
    '<p>a<span style="display:inline-block">b</span></p>',
  ],
  [
    'mixed content',
    '<div><span>A</span><div>B</div><span>C</span></div>',
    '<div>A</div><div>B</div><div>C</div>',
  ],
  ['a line break', '<p>A<br>B</p>', '<p>A</p><p>B</p>'],
  [
    'a break inside a format',
    '<p style="color:red"><b>A<br>B</b>C</p>',
    '<p style="color:red"><b>A</b></p><p style="color:red"><b>B</b>C</p>',
  ],
  ['a break at the end', '<p>A<br></p>', '<p>A<br></p>'],
  ['a break that only ends a format', '<p><b>A<br></b>B</p>', '<p><b>A</b></p><p><b></b>B</p>'],
  [
    'a marker alone in its line',
    '<p>A<br><span style="--vq-sel-start:1"></span><br>B</p>',
    '<p>A</p><p><span style="--vq-sel-start:1"></span></p><p>B</p>',
  ],
  ['two breaks', '<div>A<br><br></div>', '<div>A</div><div><br></div>'],
  [
    'a check list',
    '<ul style="margin-left:1px"><li><div><vq-todo checked="true"></vq-todo>a</div></li></ul>',
    '<ul style="margin-left:1px;--vq-todo: 1"><li style="--vq-checked:true"><div>a</div></li></ul>',
  ],
  [
    'an image in a link',
    '<p>x<a href="u"><img src="i"></a>y</p>',
    '<p>x</p><img src="i"><a href="u"><vq-text>u</vq-text></a><p>y</p>',
  ],
  [
    'an image in a cell',
    '<table><tbody><tr><td><b><img></b></td></tr></tbody></table>',
    '<table><tbody><tr><td><img></td></tr></tbody></table>',
  ],
  [
    'an image in a numbered list',
    '<ol><li>a</li><li><img></li><li>b</li></ol>',
    '<ol><li>a</li></ol><img><ol start="2"><li>b</li></ol>',
  ],
  [
    'a paragraph after an item',
    '<ol><li>a</li><p>b</p><li>c</li></ol>',
    '<ol><li>a<p>b</p></li><li>c</li></ol>',
  ],
  [
    'a paragraph after a nested list',
    '<ol start="3"><li>a</li><li>b</li><ol><li>c</li></ol><p>d</p><li>e</li></ol>',
    '<ol start="3"><li>a</li><li>b</li><ol><li>c</li></ol></ol><p>d</p><ol start="5"><li>e</li></ol>',
  ],
  [
    'several values',
    '<p style="color:rgb(1, 2, 3);margin:0 10px;font-family:a b;--vq-x:a b">a</p>',
    '<p style="color:rgb(1, 2, 3);font-family:a b;--vq-x:a b;margin:0;margin:10px">a</p>',
  ],
  ['empty elements', '<div></div><p>a<b></b>\u200b</p>', '<p>a</p>'],
])('%s', (_, before, after) => {
  // The match is exact, so the order of attributes and style declarations counts too.
  expect(normalize(before)).toBe(after);
});

test.each([
  ['<p>a</p>', true, false],
  ['<div><table><tbody><tr><td><table></table></td></tr></tbody></table></div>', false, false],
  ['<ul><li><table></table></li></ul>', false, false],
  ['<div><p style="position: absolute">a</p></div>', false, true],
])('%s is set aside whole', (html, forceForeign, checkStyles) => {
  const holder = parseInert(normalize(html, forceForeign, checkStyles));
  expect(holder.innerHTML).toMatch(/^<foreign-content/);
  // The input takes the same trip through the parser, so both sides are spelled alike. The
  // attribute must hold the outermost element too, not just the nested table.
  expect(holder.firstElementChild!.getAttribute('vqml')).toBe(parseInert(html).innerHTML);
});

test('a very long log has a block for each line', () => {
  const normalized = normalize(`<p>${'a<br>'.repeat(130_000)}a</p>`);
  // 130,000 breaks separate 130,001 lines of 8 characters each, 1,040,008 in all. Only the length
  // is compared, which keeps a failure message short.
  expect(normalized.length).toBe('<p>a</p>'.length * 130_001);
});
