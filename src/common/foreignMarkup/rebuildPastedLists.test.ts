/*
 * Feeds rebuildPastedLists with paragraphs as office programs write them and compares the lists
 * that come out. Three helpers build the items: of documents, of slides and of an office program
 * in a browser. Each row of the table gives a name, the markup and the expected result, in which
 * items are shown by their bare text, so that only the nesting, the kind and the start of the
 * lists stand out.
 */
import { expect, test } from 'vitest';
import { parseInert } from '../dom/inertDocument';
import { rebuildPastedLists } from './rebuildPastedLists';

/**
 * The sign stands in the inner span marked Ignore, which is taken out before the text moves into
 * its item. The line break at the end is white space between items and must not end the list.
 */
const item = (level: number, sign: string, text: string, list = 'l0') =>
  `<p class=MsoListParagraph style='mso-list:${list} level${level} lfo1'><span lang=EN><span style='mso-list:Ignore'>${sign}<span>&nbsp; </span></span></span>${text}<o:p></o:p></p>\n`;

/**
 * The level comes from margin plus indent, in steps of half an inch: 0.25 - 0.25 gives level 1,
 * and 0.75 - 0.25 gives level 2.
 */
const slideItem = (margin: number, text: string) =>
  `<div style="margin-left:${margin}in;text-indent:-.25in;mso-line-break-override:none"><span><span style="mso-special-format:bullet">•</span></span>${text}</div>`;

/**
 * Each item comes in a list of its own, so its number can only be told from that list's start.
 */
const onlineItem = (level: number, tag: string, text: string, start = 1) =>
  `<div class="ListContainerWrapper"><${tag} start="${start}"><li data-listid="1" data-aria-level="${level}">${text}</li></${tag}></div>`;

// A lone "c." counts as 3, since only i, v and x are Roman by themselves; "IV." gives -1 + 5 = 4.
test.each([
  [
    'a nested numbering',
    item(1, '1.', 'A') + item(2, 'a.', 'B') + item(1, '2.', 'C'),
    '<ol>A<ol>B</ol>C</ol>',
  ],
  [
    'items below two others',
    item(1, '·', 'A') + item(2, '·', 'B') + item(1, '·', 'C') + item(2, '·', 'D'),
    '<ul>A<ul>B</ul>C<ul>D</ul></ul>',
  ],
  ['letters that are bullets', item(1, 'l', 'A') + item(2, 'o', 'B'), '<ul>A<ul>B</ul></ul>'],
  ['a list that starts later', item(1, '3.', 'A'), '<ol start="3">A</ol>'],
  ['one that goes on at a letter', item(1, 'c.', 'A') + item(1, 'd.', 'B'), '<ol start="3">AB</ol>'],
  ['a word that a mail program has put into a mark', item(1, '·', '<o:p>A</o:p>'), '<ul><o:p>A</o:p></ul>'],
  ['capital letters', item(1, 'A.', 'A') + item(1, 'B.', 'B'), '<ol>AB</ol>'],
  ['Roman numerals', item(1, 'IV.', 'A'), '<ol start="4">A</ol>'],
  [
    'numbers in circles and brackets, wide ones, and the letters by which Koreans and Japanese count',
    item(1, '①', 'A') + item(2, '⑶', 'B') + item(3, '１．', 'C') + item(4, '가.', 'D') + item(5, 'ｱ)', 'E'),
    '<ol>A<ol start="3">B<ol>C<ol>D<ol>E</ol></ol></ol></ol></ol>',
  ],
  ['a path of numbers', item(1, '2.', 'A') + item(2, '2.1.', 'B'), '<ol start="2">A<ol>B</ol></ol>'],
  ['two numberings', item(1, '1.', 'A') + item(1, '1.', 'B', 'l1'), '<ol>A</ol><ol>B</ol>'],
  [
    'a skipped level',
    item(1, '·', 'A') + item(3, '·', 'B') + item(2, '·', 'C'),
    '<ul>A<ul><ul>B</ul>C</ul></ul>',
  ],
  [
    'a bookmark between items',
    `${item(1, '·', 'A')}<span style="mso-bookmark:x"></span>${item(2, '·', 'B')}`,
    '<ul>A<ul>B</ul></ul><span style="mso-bookmark:x"></span>',
  ],
  [
    'a heading between items',
    `${item(1, '·', 'A')}<h1>H</h1>${item(2, '·', 'B')}`,
    '<ul>A</ul><h1>H</h1><ul><ul>B</ul></ul>',
  ],
  [
    'items that are lists of their own, from an office program in a browser',
    onlineItem(1, 'ol', 'A') + onlineItem(2, 'ul', 'B') + onlineItem(1, 'ol', 'C', 2),
    '<ol>A<ul>B</ul>C</ol>',
  ],
  [
    'remarks in the margin',
    "<p class=MsoNormal>A<span class=MsoCommentReference><a class=msocomanchor>[AB1]</a><span style='mso-special-character:comment'>&nbsp;</span>C</span></p><div style='mso-element:comment-list'><hr><p>B</p></div>",
    '<p class="MsoNormal">A<span class="MsoCommentReference">C</span></p>',
  ],
  ['the bullets of a slide', slideItem(0.25, 'A') + slideItem(0.75, 'B'), '<ul>A<ul>B</ul></ul>'],
])('%s', (_, html, expected) => {
  const root = parseInert(html);
  rebuildPastedLists(root);
  // Takes away the wrapping of items that hold one character or an o:p element, and all line
  // breaks. Longer texts would keep their li and div, so the rows use single letters.
  expect(root.innerHTML.replace(/<li><div>(\w|<o:p>.*?)<\/div><\/li>|\n/g, '$1')).toBe(expected);
});
