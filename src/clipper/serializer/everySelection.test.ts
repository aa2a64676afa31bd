/*
 * Runs the whole serializer over many selections of small pages and compares the letters of each
 * clip with those selected. The first test makes its ranges by combining boundary places and takes
 * the range's own text as the expected result. The second covers a shadow tree, where the expected
 * letters are written out by hand. Both go through one helper that turns the callback into a
 * promise.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { clipperWindow } from '../page/clipperWindow';
import { HtmlSerializer } from './HtmlSerializer';

// The serializer runs here without an extension around it, so its messages go to functions that do
// nothing.
beforeEach(() => {
  clipperWindow.Browser = { addMessageHandlers() {}, sendToExtension() {} };
});
afterEach(() => {
  document.body.innerHTML = '';
});

/**
 * A null clip means failure and rejects, so a test stops with the serializer's own error.
 */
const serialize = (element: Element, range: Range, keepStyle: boolean) =>
  new Promise<string>((resolve, reject) => {
    new HtmlSerializer().serialize(element, range, keepStyle, (clip, error) =>
      clip === null ? reject(error) : resolve(clip),
    );
  });

/**
 * Each text has two letters found nowhere else, so a lost, doubled or misplaced one shows. There
 * are no blanks between the tags that could add to a range's text.
 */
const page =
  '<div><h1>ab</h1><p>cd<b>ef<i>gh</i></b>ij</p><ul><li>kl</li><li><a href="http://a.test/">mn</a>op</li></ul>' +
  '<table><tbody><tr><td>qr</td><td>st</td></tr></tbody></table><pre>uv</pre><section>wx</section><math><mi>yz</mi></math></div>';

test.each([true, false])('the clip of any selection has its letters, with styles: %s', async keepStyle => {
  document.body.innerHTML = page;
  const root = document.body.firstElementChild!;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const places: [Node, number][] = [];
  // Before, between and after the two letters.
  while (walker.nextNode()) for (const offset of [0, 1, 2]) places.push([walker.currentNode, offset]);
  // The edges of elements can be a selection's ends, too.
  for (const element of root.querySelectorAll('p, b, li, td'))
    places.push([element, 0], [element, element.childNodes.length]);
  // All pairs would be some 2600 ranges; the remainder keeps about one in 13, spread over all
  // starts and ends.
  const ranges = places.flatMap((start, i) =>
    places
      .filter((_, j) => (i + j) % 13 === 0)
      .map(end => {
        const range = document.createRange();
        range.setStart(...start);
        // An end that lies before the start pulls the start along, which leaves a collapsed range;
        // those are dropped below.
        range.setEnd(...end);
        return range;
      }),
  );
  // Each waits for its turn: all do at once.
  const clips = await Promise.all(
    ranges
      .filter(({ collapsed }) => !collapsed)
      .map(async range => [String(range), await serialize(root, range, keepStyle)]),
  );
  // Without this, an empty list of clips would pass the checks below.
  expect(clips.length).toBeGreaterThan(50);
  const wrong = clips.filter(([letters, clip]) => {
    const { textContent } = new DOMParser().parseFromString(clip, 'text/html').body;
    // Blanks don't count, since a clip may have some that the range's text lacks.
    return textContent.replace(/\s/g, '') !== letters;
  });
  expect(wrong).toEqual([]);
  // Engines differ in what they take for a block.
  expect(clips.filter(([, clip]) => clip.includes('display:block'))).toEqual([]);
});

test.each([
  ['all of what an element shows', 'a', 'f', 'abcdef'],
  ['up to a word in its slot', 'a', 'd', 'abcd'],
  ['from that word on', 'd', 'f', 'def'],
])('a selection that has %s', async (_, from, to, letters) => {
  document.body.innerHTML = '<div><p>a</p><p>b</p><section><b>d</b></section><p>f</p></div>';
  const root = document.body.firstElementChild!;
  // The section shows c, then its own d in the slot, then e. Only d is in the outer tree, so a
  // range's own text would lack c and e.
  root.querySelector('section')!.attachShadow({ mode: 'open' }).innerHTML =
    '<p>c</p><div><slot></slot></div><p>e</p>';
  const textOf = (letter: string) =>
    [...root.querySelectorAll('p, b')].find(({ textContent }) => textContent === letter)!.firstChild!;
  const range = document.createRange();
  range.setStart(textOf(from), 0);
  range.setEnd(textOf(to), 1);
  const clip = await serialize(root, range, true);
  expect(clip.replace(/<[^>]*>/g, '')).toBe(letters);
});
