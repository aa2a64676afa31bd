/*
 * Opens the dialog over a selected block and reads what its search field starts with. One line of
 * text is taken over, while 50,000 letters exceed the limit of 1000 and a line break rules out the
 * code, so both leave the field empty.
 */
import { TextSelection } from 'prosemirror-state';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { setEditorInstance } from '../../base/editor/editorInstance';
import { setSearchAndReplaceDialog } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { block, openNote, p } from '../../base/testing/noteView';
import { SearchDialog } from './SearchDialog';

test.each([
  ['a word', p('a word')],
  ['', p('word '.repeat(10_000))],
  ['', block('codeblock', 'let a;\nlet b;')],
])('the dialog opens for %j with what is selected in a line', (term, line) => {
  const view = openNote([], [line]);
  // Positions 1 to 1 plus the content size cover the whole text of the first block.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1, 1 + line.content.size)));
  setEditorInstance({ view } as never);
  dispatchToStore(setSearchAndReplaceDialog({ show: true }));
  const holder = document.body.appendChild(document.createElement('div'));
  const root = createRoot(holder);
  // Renders at once, so that the field is there to be read on the next line.
  flushSync(() => root.render(<SearchDialog />));
  expect(holder.querySelector('input')?.value).toBe(term);
  root.unmount();
});
