/*
 * Checks how `readPasted` sorts a clipboard into markup for the node being written and texts for
 * further nodes. The table covers our own marked markup, foreign markup, plain words and copied
 * node records, and one test body runs every row.
 */
import { expect, test } from 'vitest';
import { COPY_MUTI_NODE_TEXT as each, COPY_PLACEHOLDER as mark } from '../../../common/text/mindMapMarks';
import { readPasted } from './readPasted';

/**
 * Bold shows whether formats survive: with our mark they do, while foreign markup is reduced to
 * plain paragraphs.
 */
const bold = '<p><strong>a</strong></p>';
/**
 * The expected form of a further text without formats. The words go into the paragraph unescaped,
 * so it suits only texts without special characters.
 */
const text = (plain: string) => ({ plain, html: `<p>${plain}</p>` });

// A row holds its name, the clipboard, the expected `markup` and the expected `others`. The last
// text goes to the node being written: x, y and z give z as markup, with x and y as others. Empty
// texts are dropped before that choice, so x, y and an empty third node give y.
test.each([
  ['our mark in a paragraph', { html: `<p>${mark}</p>${bold}`, plain: 'a' }, bold, []],
  [
    "a system's wrapping",
    { html: `<html><body>\n<!--StartFragment-->${mark}${bold}<!--EndFragment-->\n</body></html>` },
    bold,
    [],
  ],
  ["a host's quotes", { htmltext: `"${mark}${bold}"` }, bold, []],
  [
    'markup from elsewhere',
    { type: 'html', value: '<style>p{}</style><h1>a</h1><p>&lt;b</p>' },
    '<p>a</p><p>&lt;b</p>',
    [],
  ],
  [
    'words that look like JSON',
    { plain: '{"id":1,"name":"a"}' },
    '<p>{&quot;id&quot;:1,&quot;name&quot;:&quot;a&quot;}</p>',
    [],
  ],
  [
    "a service's answer that a browser shows",
    { html: '<pre>{"id":1,"name":"a","price":5}</pre>', plain: '{"id":1,"name":"a","price":5}' },
    '<p>{&quot;id&quot;:1,&quot;name&quot;:&quot;a&quot;,&quot;price&quot;:5}</p>',
    [],
  ],
  ['several names', { plain: `x${each}y${each}z` }, '<p>z</p>', [text('x'), text('y')]],
  [
    'nodes cut in the map',
    { plain: `${mark}[{"id":"1","name":"x"},{"id":"2","name":"y"}]` },
    '<p>y</p>',
    [text('x')],
  ],
  [
    'nodes cut in the map, with formats and lines',
    {
      plain: 'x',
      html: '[{"id":"1","name":"x","html":"<ul><li>x</li></ul>"},{"id":"2","name":"a","html":"<p><strong>a</strong></p>"}]',
    },
    bold,
    [{ plain: 'x', html: '<ul><li>x</li></ul>' }],
  ],
  [
    'nodes of another program, whose formats are no text',
    { plain: `${mark}[{"id":"1","name":"x","html":["<p>x</p>"]},{"id":"2","name":"y"}]` },
    '<p>y</p>',
    [text('x')],
  ],
  [
    'nodes cut in the map, the last of them empty',
    { plain: `${mark}[{"id":"1","name":"x"},{"id":"2","name":"y"},{"id":"3","name":""}]` },
    '<p>y</p>',
    [text('x')],
  ],
  ['empty nodes alone', { plain: each + each }, '', []],
  ['a soft line break in a copied node', { html: '{"id":"1","name":"x\u2028y"}' }, '<p>x\u2028y</p>', []],
  ['resources', { type: 'resources', value: 'h' }, '', []],
])('reads a clipboard with %s', (_, clipboard, markup, others) => {
  // `text` and `rows` are not compared here. The arrays in `others` must match in length, so a
  // surplus item fails.
  expect(readPasted(clipboard)).toMatchObject({ markup, others });
});
