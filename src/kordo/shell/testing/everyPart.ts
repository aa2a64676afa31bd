/*
 * Makes two kinds of sample content for tests: a table node with a column for each listed cell
 * type, and one string of stored markup with other blocks and inline objects. The table is built
 * once as a node and remade from JSON for whichever schema a caller brings, while the markup is
 * plain text that needs no schema.
 */
import type { Node, Schema } from 'prosemirror-model';
import * as stored from '../../../common/testing/storedNotes';
import type { CellTypeInfo } from '../../base/tables/cellTypeInfo';
import { block, p } from '../../base/testing/noteView';

const option = { title: 'A', color: 'red', backgroundColor: 'blue' };
/**
 * One entry makes one column: its type is the head text and the cells' `typeInfo`, its content
 * fills the cell in both rows. Heads, widths and rows are all mapped from this list, so they keep
 * the same length.
 */
const cells: [type: string, content: Node][] = [
  ['text', p('a')],
  ['number', p('1')],
  ['percent', p('1')],
  ['currency', p('1')],
  ['singleSelect', p(block('capsuletext', option))],
  ['multipleSelect', p(block('capsuletext', option))],
  ['member', p(block('membercapsule', { name: 'Ann', uuid: '1' }))],
  ['checkBox', p(block('todo', { checked: false }))],
  ['date', p('2026/01/01')],
  ['createTime', p('2026/01/01')],
  ['attachment', block('file', { hash: 'h' })],
  ['degree', p('1')],
  ['progressBar', p('10')],
];
/** A table with a column of each type. */
const smartTable = block(
  'smarttable',
  {
    headInfos: cells.map(([text]) => ({ style: {}, text, cellStyle: {} })),
    cols: cells.map(() => ({ width: 190 })),
  },
  ...[1, 2].map(() =>
    block(
      'tr',
      ...cells.map(([type, content]) =>
        block('td', { typeInfo: { type, data: { options: [option] } } as CellTypeInfo }, content),
      ),
    ),
  ),
);

/**
 * ProseMirror compares node types by identity, so a node made with one schema instance doesn't fit
 * into a document of another. Going through JSON makes it anew in the caller's schema.
 */
export const tableOfAllCells = (schema: Schema): Node => schema.nodeFromJSON(smartTable.toJSON());

const { inlineObjects, wholeBlocks } = stored;

/** The stored form of every other block, and of all that can stand in a line. */
export const allOtherParts = [
  ...inlineObjects.map(object => `<div>a ${object}b</div>`),
  ...wholeBlocks,
  '<ul style="--vq-todo:true;"><li style="--vq-checked:true;">a</li><li>b</li></ul><h2>a</h2><div>b</div>',
  '<div style="--vq-codeblock:true">a\nb</div><div style="--vq-callout:true"><p>hh</p></div><table><tr><td>a</td><td>b</td></tr></table>',
].join('');
