/*
 * Supplies a sample note for export tests, as a list of top-level blocks that still has to be put
 * into a document. The blocks come from the builders and schema of the test editor, so they can be
 * handed to its openEditor directly. The picture is drawn on a canvas and embedded as a data
 * address, so no image file has to be loaded.
 */
import type { Node } from 'prosemirror-model';
import { createSmartTable } from '../tables/createSmartTable';
import { make, marked, p, schema } from './testEditor';

/** A picture of 200 by 100 pixels, drawn here. */
export function testPicture(): string {
  // Needs a browser with a working 2D canvas. The size is set before drawing, since setting it
  // clears a canvas.
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: 200, height: 100 });
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#3377dd';
  context.fillRect(0, 0, 200, 100);
  context.fillStyle = '#ffffff';
  context.font = '32px sans-serif';
  context.fillText('Picture', 40, 60);
  return canvas.toDataURL();
}

/**
 * Null marks an item of a plain list, while the to-do list passes true or false.
 */
const li = (text: string, checked: boolean | null = null) => make('li', p(text), { checked });
const td = (text: string, attrs = {}) => make('td', p(text), attrs);

/** A note with a block of every kind that exports know. For tests. */
export function testNote(): Node[] {
  // The plain table below is a grid of three columns, 100, 150 and 120 wide, which add up to its
  // 370px. Its first cell spans two columns and so carries two widths; the cell over two rows
  // leaves only two cells to write in the last row. Changes to a span must keep the grid and these
  // widths in step. Nested lists stand beside the items in their parent list, not inside them. The
  // date is made from local time parts, so its timestamp depends on the time zone.
  const smartTable = createSmartTable(schema, { rows: 2, columns: 2 });
  return [
    make('h', 'Exports & <forms>', { level: 1 }),
    p([
      'Plain, ',
      marked('bold', 'bold'),
      ', ',
      marked('italic', 'italic'),
      ', ',
      marked('struck', 'strikethrough'),
      ', ',
      marked('underlined', 'underline'),
      ', ',
      marked('red', ['forecolor', { color: '#ff0000' }]),
      ', ',
      marked('marked', ['highlight', { bgColor: '#FFF199' }]),
      ', ',
      marked('large', ['fontsize', { value: 24, unit: 'px' }]),
      ', ',
      marked('code', 'code'),
      ' and a ',
      marked('link', ['link', { href: 'https://example.com/?a=1&b=2' }]),
      '.',
    ]),
    make('h', '第二级标题', { level: 2 }),
    p('笔记里有中文，也有标点。', { textAlign: 'center' }),
    p('Indented by two.', { indent: 2 }),
    make('ul', [
      li('one'),
      li('two'),
      make('ul', [li('two, first'), make('ol', [li('deeper')])]),
      li('three'),
    ]),
    make('ol', [li('first'), li('second')]),
    make('todolist', [li('done', true), li('to do', false)]),
    p([make('todo', [], { checked: true }), 'a box at the start']),
    make('blockquote', [p('A quoted line.'), p('Another one.')]),
    make('callout', [p('Top of a callout'), p('middle'), p('bottom')], { bgColorId: 'colorFDF291' }),
    make('hr'),
    make('codeblock', 'function f(a) {\n\treturn "text"; // comment\n}\n\nf(1);', {
      meta: { title: 'Code', lang: 'JavaScript', theme: 'default', showLine: true, lineWrap: false },
    }),
    make(
      'table',
      [
        make('tr', [
          td('over two columns', { colspan: 2, colwidth: [100, 150] }),
          td('c', { colwidth: [120] }),
        ]),
        make('tr', [
          td('over two rows', { rowspan: 2, colwidth: [100] }),
          td('b2'),
          td('c2', { backgroundColor: 'rgb(255, 230, 230)' }),
        ]),
        make('tr', [td('b3'), td('c3', { textAlign: 'center', verticalAlign: 'middle' })]),
      ],
      { cols: [{ width: 100 }, { width: 150 }, { width: 120 }], width: '370px' },
    ),
    smartTable,
    make('img', [], { src: testPicture(), url: testPicture(), isDataUrl: true }),
    make('bookmark', [], { href: 'https://example.com/page', title: 'A page & its title' }),
    p([
      'A date ',
      make('date', [], { timestamp: new Date(2023, 2, 7, 9, 5).getTime(), type: 'datetime' }),
      ', a person ',
      make('membercapsule', [], { name: 'Li Lei', uuid: 'u1' }),
      ' and a secret ',
      make('crypt', [], { ciphertext: 'VlFDMA==', hint: '', cipher: 'AES', length: '128' }),
      '.',
    ]),
    make('mathblock', [], { mathblock: true, latex: 'YV4yK2JeMj1jXjI=' }),
    p('The end.'),
  ];
}
