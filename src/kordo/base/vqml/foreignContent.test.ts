/*
 * Checks how markup set aside as foreign blocks turns into ordinary blocks. The first test looks
 * at the regular elements alone. The others load a whole note and simplify it, so that parsing and
 * replacing in the document are covered too.
 */
import { EditorState } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { createSchema } from '../schema/createSchema';
import { regularElements, simplifyForeignContent } from './foreignContent';
import { generateNoteDoc } from './generateNoteDoc';

const cell = (content: string) => `<table><tbody><tr><td>${content}</td></tr></tbody></table>`;

test.each([
  ['code', '<pre>a\nb</pre>', '<div style="--vq-codeblock:true;">a\nb</div>'],
  [
    'code in an item',
    '<ul><li>a<pre>b</pre>c</li></ul>',
    '<ul><li><div>a</div><pre>b</pre><div>c</div></li></ul>',
  ],
  ['a quote', '<blockquote>a</blockquote>', '<div style="--vq-blockquote:true;"><p>a</p></div>'],
  ['a rule in a cell', cell('a<div>b<hr></div>'), cell('<div>a</div><div>b</div>')],
  ['a heading in a cell', cell('<h1>a</h1>b'), cell('<p>a</p><div>b</div>')],
  [
    'a table in a cell',
    cell('a<table><caption>b</caption><tr><td>c</td><td>d</td></tr></table>e'),
    cell('<div>a</div><div>b</div><div>c</div><div>d</div><div>e</div>'),
  ],
])('%s from elsewhere becomes regular with all its text', (_, markup, expected) => {
  expect(regularElements(markup, false).innerHTML).toBe(expected);
});

// Each table within a table is set aside as one block, four in all. The replacements differ in
// size from the blocks and share one transaction, so every later position must be mapped through
// the earlier steps. Without that, blocks would land in the wrong place or be skipped.
test('however many blocks were set aside, each becomes ordinary in its place', () => {
  const aside = (text: string) => `<div>${cell(`${text}1${cell(`${text}2`)}${text}3`)}</div>`;
  const markup = `${aside('a')}<div>b</div>${aside('c')}${aside('d')}<h1>e</h1>${aside('f')}`;
  const doc = generateNoteDoc(`<vq-note>${markup}</vq-note>`, createSchema());
  const types = (of: typeof doc) => of.children.map(({ type }) => type.name);
  expect(types(doc).filter(name => name === 'foreigncontent')).toHaveLength(4);
  const shown = simplifyForeignContent(EditorState.create({ doc })).doc;
  expect(types(shown)).toEqual(['table', 'p', 'table', 'table', 'h', 'table']);
  expect(shown.textContent).toBe('a1a2a3bc1c2c3d1d2d3ef1f2f3');
});

// The block starts with a div and not with the drawing, so it is simplified. The drawing has no
// ordinary form and comes out as a smaller foreign block of its own, while the inner table
// dissolves into the outer one.
test('a drawing beside a table in a table stays, and so does the text of both tables', () => {
  const markup = `<div><svg><rect></rect></svg>${cell(`a${cell('b')}`)}</div>`;
  const doc = generateNoteDoc(`<vq-note>${markup}</vq-note>`, createSchema());
  const shown = simplifyForeignContent(EditorState.create({ doc })).doc;
  expect(shown.children.map(({ type }) => type.name)).toEqual(['foreigncontent', 'table']);
  expect(shown.firstChild!.attrs.vqml).toBe('<svg><rect></rect></svg>');
  expect(shown.textContent).toBe('ab');
});
