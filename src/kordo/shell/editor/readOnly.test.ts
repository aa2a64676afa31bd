/** Whatever is clicked, pressed, typed, pasted or dropped in a read-only note, and on whatever part of it, it stays as it was. */
import { EditorState } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { everyAct } from '../../../common/testing/everyAct';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { isStoredAlike } from '../../base/vqml/vqmlWriter';
import { allOtherParts, tableOfAllCells } from '../testing/everyPart';
import { testInOpenNote, vq } from '../testing/startPage';

testInOpenNote();

test.each(['web', 'android'])('a read-only note stays as it is: %s', { timeout: 300_000 }, async client => {
  platform.init(client);
  // A click that opens a window gets null here, and no window comes up.
  vi.spyOn(window, 'open').mockReturnValue(null);
  vq().setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable: false } as any);
  vq().queryCommandValue('content');
  const { view } = getEditorInstance()!;
  const { schema, plugins } = view.state;
  const changed: string[] = [];
  for (const doc of [
    schema.nodes.doc.create(null, [tableOfAllCells(schema), schema.nodes.p.create()]),
    generateNoteDoc(`<vq-note>${allOtherParts}</vq-note>`, schema),
  ]) {
    // The document is put in as a new state and not by a transaction, with the plugins of the open
    // note still at work.
    view.updateState(EditorState.create({ doc, plugins }));
    // Views that are fetched on first use.
    await new Promise(resolve => setTimeout(resolve, 300));
    const before = view.state.doc;
    // Folding a chapter only hides it.
    for (const element of [...view.dom.querySelectorAll(':not(svg *, .heading-arrow)')])
      for (const act of everyAct) {
        const event = act();
        // Following a link would take the page away from the test. Other events are still sent to
        // links and frames.
        if (event.type === 'click' && element.closest('a, iframe')) continue;
        element.dispatchEvent(event);
        if (isStoredAlike(before, view.state.doc)) continue;
        changed.push(
          `${event.type} ${(event as KeyboardEvent).key ?? ''} on ${element.outerHTML.slice(0, 100)}`,
        );
        // Puts the note back after a change, so that the next act is judged by itself and is not
        // blamed for this one.
        view.updateState(EditorState.create({ doc: before, plugins }));
      }
    // Waits for changes that come by timers. They can't be traced to one act and are only listed
    // as "later".
    await new Promise(resolve => setTimeout(resolve, 300));
    if (!isStoredAlike(before, view.state.doc)) changed.push('later');
  }
  // The changes are collected up to here, so a failure names all acts that got through and not
  // just the first.
  expect(changed).toEqual([]);
});
