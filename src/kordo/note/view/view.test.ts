/*
 * Runs commands of this feature, and one for fonts, on a small editor and checks what they leave
 * in the store, the page and the browser's selection. The editor's settings and the note's life
 * are begun anew before each test, because the commands read shared state and the full-size test
 * ends that life itself.
 */
import { Selection } from 'prosemirror-state';
import { beforeEach, expect, test } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { noteLives } from '../../base/editor/noteLives';
import { fullsizeHandlers, fullsizeState } from '../../base/resources/fullsizeHandlers';
import { requestFullsizeOpen } from '../../base/resources/fullsizePreview';
import { editorStore } from '../../base/store/editorStore';
import { openEditor, p, run } from '../../base/testing/testEditor';
import { injectFontCommand } from '../../text/marks/fontCommands';
import { fullsizeCommand } from './fullsizeCommand';
import { setMarginCommand, zoomScaleCommand } from './layoutCommands';
import { resetSelectionCommand } from './pageSettingCommands';

beforeEach(() => {
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} });
  noteLives.begin();
});

// From 1 the steps lead to 1.1 and 1.25, and back to 1.1. "much" and "-1" leave 1.1 as it is,
// while the plain number "1" is taken as the zoom itself.
test('the zoom goes by steps, and takes no nonsense', () => {
  const view = openEditor(p());
  const zooms = ['+', '+', '-', 'much', '-1', '1'].map(value => {
    run(view, zoomScaleCommand, 'zoomscale', value);
    return editorStore.getState().noteInformation.zoomValue;
  });
  expect(zooms).toEqual([1.1, 1.25, 1.1, 1.1, 1.1, 1]);
});

// A negative number and a number given as text both end as null; only the top margin, 10, is
// taken, and it is stored as 25.
test('only margins that are lengths are taken', () => {
  run(openEditor(p()), setMarginCommand, 'setmargin', { note: { top: 10, left: -1, bottom: '5' } });
  expect(editorStore.getState().editorInfo).toMatchObject({
    paddingTop: 25,
    paddingLeft: null,
    paddingBottom: null,
  });
});

// Each value holds a quote and a brace that would close its string and rule and begin another one.
// A count of one rule shows that they were kept as plain text.
test("a font's name and address stay inside its rule", () => {
  run(openEditor(p()), injectFontCommand, 'injectfont', { fontname: 'a"}body{x:y', src: "b')}*{x:y" });
  expect([...document.querySelectorAll('style')].at(-1)?.sheet?.cssRules).toHaveLength(1);
});

test('what fills the window gives it back when its note ends', () => {
  const view = openEditor(p());
  fullsizeHandlers.preview = { open: () => true };
  requestFullsizeOpen(view, view.state.doc.resolve(0));
  expect(run(view, fullsizeCommand, 'fullsize', { action: 'open', bounds: { width: 9, height: 9 } })).toBe(
    true,
  );
  // Ending the life must undo all three: the editor's inline position, the class on the body, and
  // the state kept for the view.
  noteLives.end();
  expect([view.dom.style.position, document.body.matches('.fullsize'), fullsizeState(view)]).toEqual([
    '',
    false,
    {},
  ]);
});

test('who writes goes on there when the host has closed the menu of the selection', () => {
  const view = openEditor(p('words'));
  view.focus();
  view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
  const selection = getSelection()!;
  // Emptying the browser's selection leaves the editor's own one at the end of the text, and from
  // that the command has to restore the caret: offset 5 in "words".
  selection.removeAllRanges();
  run(view, resetSelectionCommand, 'resetSelection');
  expect([selection.anchorNode?.textContent, selection.anchorOffset]).toEqual(['words', 5]);
});
