/*
 * Checks how a heading becomes the title block at the start of the markup, what is cut away around
 * it, and how a document title is shortened. Most cases go through `isolateTitle`, which returns
 * the markup untouched when no heading qualifies. The DOM counts only through the attributes of
 * the body.
 */
import { expect, test } from 'vitest';
import { titleFromDocument } from './initDetect';
import { balanceDivsAtStart, countOccurrences, isolatedTitle, isolateTitle } from './title';

/**
 * Gives an empty string when no heading was taken, since `isolatedTitle` finds no block at the
 * start then.
 */
const title = (html: string, documentTitle = '') =>
  isolatedTitle(isolateTitle({ document }, html, documentTitle));

test.each([
  ['a first heading needs no likeness', '<p>By Jo</p><h1>How tides work</h1><p>x</p>', '', 'How tides work'],
  ['one too short is passed over', '<h1>Tides</h1><h1>How tides work</h1>', '', ''],
  ['one too far down is passed over', `<p>${'x'.repeat(390)}</p><h1>How tides work</h1>`, '', ''],
  ['a lower one must say what the title says', '<h2>Read this as well today</h2>', 'How tides work', ''],
  ['and is taken when it does', '<h3>How tides work</h3>', 'How tides work | Paper', 'How tides work'],
  ['without a title no lower one counts', '<h2>How tides work in harbours</h2>', '', ''],
  ['three times the title is too long', `<h3>${'How tides work '.repeat(3)}</h3>`, 'How tides work', ''],
  [
    'an ampersand is one in both',
    '<h3>Ebb &amp; flow &amp; us</h3>',
    'Ebb & flow & us | Paper',
    'Ebb &amp; flow &amp; us',
  ],
  ['two lines become one', '<h1>How tides<br />\nwork here</h1>', '', 'How tides work here'],
  ['markup inside stays', '<h1><a href="/t">How tides work</a></h1>', '', '<a href="/t">How tides work</a>'],
])('%s', (_, html, documentTitle, expected) => {
  expect(title(html, documentTitle)).toBe(expected);
});

// Both end tags right after the heading go as a leading run. The one behind `Text` goes because no
// `div` has opened by then; the last stays, with one opened and none closed before it.
test('what stood before the heading goes, with the end tags that it leaves alone', () => {
  const html = '<div><div><p>Home</p><h1>How tides work</h1></div></div><p>Text</p></div><div>more</div>';
  expect(isolateTitle({ document }, html, '')).toBe(
    '<div id="articleHeader"><h1>How tides work</h1></div><p>Text</p><div>more</div>',
  );
  expect(balanceDivsAtStart('</header> </ div></section><p>x</p>')).toBe('<p>x</p>');
  const nested = '<div><div>a</div><div>b</div></div>';
  expect(balanceDivsAtStart(nested)).toBe(nested);
});

test('the page can ask for its own title', () => {
  // `isolateTitle` reads this from the body that all tests here share, so it has to come off again
  // afterwards.
  document.body.setAttribute('luzenta__use_document_title_as_article_title', 'yes');
  const html = '<h1>How tides work</h1>';
  expect(isolateTitle({ document }, html, '')).toBe(html);
  document.body.removeAttribute('luzenta__use_document_title_as_article_title');
});

test.each([
  ['Sea - How tides work - Paper', 'How tides work'],
  ['Tides | Paper', 'Tides | Paper'],
  ['Paper: How tides work', 'How tides work'],
  ['How tides work', 'How tides work'],
])('the document title "%s" gives "%s"', (whole, part) => {
  expect(titleFromDocument(whole)).toBe(part);
});

test('occurrences are counted from an offset on, up to a length', () => {
  // Matches may overlap: the search goes on one character after the last hit, which finds 0 and 1.
  expect(countOccurrences('aaa', 'aa')).toBe(2);
  expect(countOccurrences('<div><div>', '<div', 1)).toBe(1);
  // The second match would end at 9, beyond 6, and that makes the whole answer false instead of 1.
  expect(countOccurrences('<div><div>', '<div', 0, 6)).toBe(false);
  expect(countOccurrences('aaa', '')).toBe(false);
});
