/*
 * Feeds small pieces of word processor HTML to normalizeWordLists and compares the string that
 * comes back, with item building the list paragraphs that the table's rows join together.
 */
import { expect, test } from 'vitest';
import { normalizeWordLists } from './wordLists';

/**
 * Level and list id stand only in the style, and the marker is plain text in the "Ignore" span, so
 * a list has to be recognised from these.
 */
const item = (level: number, marker: string, text: string, list = 'l0') =>
  `<p class=MsoListParagraph style='mso-list:${list} level${level} lfo1'><span lang=EN><span style='mso-list:Ignore'>${marker}<span>&nbsp; </span></span></span>${text}<o:p></o:p></p>`;

// A deeper level is expected beside the li before it, not inside it. "B" of class MsoNormal has no
// margin, so it ends the list; without a class it joins the item.
test.each([
  [
    'a nested numbering',
    item(1, '1.', 'A') + item(2, 'a.', 'B') + item(1, '2.', 'C'),
    '<ol><li><div>A</div></li><ol><li><div>B</div></li></ol><li><div>C</div></li></ol>',
  ],
  [
    'bullets, the second level with the letter o',
    item(1, '·', 'A') + item(2, 'o', 'B'),
    '<ul><li><div>A</div></li><ul><li><div>B</div></li></ul></ul>',
  ],
  ['a list that starts later', item(1, '3.', 'A'), '<ol start="3"><li><div>A</div></li></ol>'],
  [
    'text between two lists',
    `${item(1, '·', 'A')}<p class=MsoNormal style='mso-x:y'>B</p>${item(1, '·', 'C')}`,
    '<ul><li><div>A</div></li></ul><p class="MsoNormal" style="mso-x:y">B</p><ul><li><div>C</div></li></ul>',
  ],
  [
    'a paragraph that goes on with an item',
    `${item(1, '·', 'A')}<p style='mso-add-space:auto'>B</p>`,
    '<ul><li><div>A</div><p>B</p></li></ul>',
  ],
  ['an empty paragraph', '<p class=MsoNormal><o:p>&nbsp;</o:p></p>', '<div class="MsoNormal"><br></div>'],
  [
    'a paragraph that is a picture',
    '<p class=MsoNormal><img src="a.png"><o:p>&nbsp;</o:p></p>',
    '<p class=MsoNormal><img src="a.png"><o:p>&nbsp;</o:p></p>',
  ],
  ['HTML without any of this', '<p class=x>a</P>', '<p class=x>a</P>'],
])('%s', (_, html, expected) => {
  // The match is exact: the unquoted class and "</P>" survive only if the input string itself is
  // returned, not written anew from the fragment.
  expect(normalizeWordLists(html)).toBe(expected);
});
