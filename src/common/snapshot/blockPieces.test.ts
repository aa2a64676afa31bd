/*
 * Lays tall blocks out in the page, cuts and copies them, and checks that the joined texts of the
 * copies equal the block's own, so that no line is lost or doubled. Short blocks and running text
 * must not be cut.
 */
import { afterEach, expect, test } from 'vitest';
import { copyPiece, partsOf } from './blockPieces';

afterEach(() => document.body.replaceChildren());

/**
 * With lines of exactly 100 pixels, 40 of them fill the 4000 that a part may have. The second part
 * then begins at index 40, and its list at number 41.
 */
const tall = 'style="height: 100px; margin: 0"';
const many = (line: string) =>
  Array.from({ length: 90 }, (_, index) => line.replace('#', `${index} `)).join('');

test.each([
  ['a list, whose numbers go on', `<ol>${many(`<li ${tall}>#</li>`)}</ol>`, 'start="41"'],
  [
    'a table with its columns',
    `<table><colgroup><col></colgroup>${many(`<tr ${tall}><td>#</td></tr>`)}</table>`,
    '<col>',
  ],
  ['a box', `<div><b>&gt;</b><section>${many(`<p ${tall}>#</p>`)}</section></div>`, ''],
])('a picture holds a part of %s, and each line stands in one of them', (_, markup, kept) => {
  document.body.innerHTML = markup;
  const element = document.body.firstElementChild as HTMLElement;
  const copies = partsOf(element).map(part => copyPiece({ element, part }));
  expect(copies.length).toBeGreaterThan(1);
  expect(copies.map(copy => copy.textContent).join('')).toBe(element.textContent);
  expect(copies[1].outerHTML).toContain(kept);
});

test.each([
  ['a short one', `<ul><li ${tall}>a</li><li>b</li></ul>`],
  ['a long paragraph', `<p style="width: 50px">${'word <b>bold</b> '.repeat(400)}</p>`],
])('%s stays whole', (_, markup) => {
  document.body.innerHTML = markup;
  expect(partsOf(document.body.firstElementChild!).length).toBeLessThan(2);
});
