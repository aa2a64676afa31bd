/** Whatever is clicked, pressed, typed, pasted or dropped in a read-only note, and on whatever part of it, it stays as it was. */
import type { Node } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { everyAct } from '../../../common/testing/everyAct';
import * as stored from '../../../common/testing/storedNotes';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import type { CellTypeInfo } from '../../base/tables/cellTypeInfo';
import { block, p } from '../../base/testing/noteView';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { isStoredAlike } from '../../base/vqml/vqmlWriter';
import { testInOpenNote, vq } from '../testing/startPage';

testInOpenNote();

const option = { title: 'A', color: 'red', backgroundColor: 'blue' };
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

test.each(['web', 'android'])('a read-only note stays as it is: %s', { timeout: 300_000 }, async client => {
  platform.init(client);
  vi.spyOn(window, 'open').mockReturnValue(null);
  const { inlineObjects, wholeBlocks } = stored;
  const contents = [
    ...inlineObjects.map(object => `<div>a ${object}b</div>`),
    ...wholeBlocks,
    '<ul style="--vq-todo:true;"><li style="--vq-checked:true;">a</li><li>b</li></ul><h2>a</h2><div>b</div>',
    '<div style="--vq-codeblock:true">a\nb</div><div style="--vq-callout:true"><p>hh</p></div><table><tr><td>a</td><td>b</td></tr></table>',
  ];
  vq().setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable: false } as any);
  vq().queryCommandValue('content');
  const { view } = getEditorInstance()!;
  const { schema, plugins } = view.state;
  const table = schema.nodeFromJSON(smartTable.toJSON());
  const changed: string[] = [];
  for (const doc of [
    schema.nodes.doc.create(null, [table, schema.nodes.p.create()]),
    generateNoteDoc(`<vq-note>${contents.join('')}</vq-note>`, schema),
  ]) {
    view.updateState(EditorState.create({ doc, plugins }));
    // Views that are fetched on first use.
    await new Promise(resolve => setTimeout(resolve, 300));
    const before = view.state.doc;
    // Folding a chapter only hides it.
    for (const element of [...view.dom.querySelectorAll(':not(svg *, .heading-arrow)')])
      for (const act of everyAct) {
        const event = act();
        if (event.type === 'click' && element.closest('a, iframe')) continue;
        element.dispatchEvent(event);
        if (isStoredAlike(before, view.state.doc)) continue;
        changed.push(
          `${event.type} ${(event as KeyboardEvent).key ?? ''} on ${element.outerHTML.slice(0, 100)}`,
        );
        view.updateState(EditorState.create({ doc: before, plugins }));
      }
    await new Promise(resolve => setTimeout(resolve, 300));
    if (!isStoredAlike(before, view.state.doc)) changed.push('later');
  }
  expect(changed).toEqual([]);
});
