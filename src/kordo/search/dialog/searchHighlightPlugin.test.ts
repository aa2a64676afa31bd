/*
 * Runs the search highlight plugin in a real view and checks what follows from edits: the count
 * and focused index in the store, and the classes on the drawn matches. The search is put in the
 * store before the note opens, since the plugin reads its term from there.
 */
import { expect, onTestFinished, test } from 'vitest';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { setSearchAndReplaceDialog } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { block, openNote, p } from '../../base/testing/noteView';
import { searchHighlightPlugin } from './searchHighlightPlugin';

test('the matches are counted again as the note changes', () => {
  dispatchToStore(setSearchAndReplaceDialog({ search: 'ab', focusedIndex: 1 }));
  const view = openNote([], [p('ab'), block('codeblock', 'x ab')], [searchHighlightPlugin()]);
  onTestFinished(() => view.destroy());
  view.dispatch(view.state.tr.insertText('ab ', 1));
  expect(editorStore.getState().searchAndReplaceDialog.matchesCount).toBe(3);
  expect(view.dom.querySelector('.search-match.current-match')?.textContent).toBe('ab');
  // It stays the current one, whatever is written above it.
  view.dispatch(view.state.tr.insertText('ab ', 1));
  // The current match starts at 4 and moves to 7, behind those at 1 and 4. The code block's match
  // is counted in the store but has no such element here.
  const marked = [...view.dom.querySelectorAll('.search-match')];
  expect(marked.map(match => match.matches('.current-match'))).toEqual([false, false, true]);
  expect(editorStore.getState().searchAndReplaceDialog.focusedIndex).toBe(2);
  view.dispatch(view.state.tr.setMeta(pluginKeys.searchHighlight, null));
  expect(view.dom.querySelector('.search-match')).toBeNull();
});
