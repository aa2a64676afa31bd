/** On Windows the host keeps the Escape key for itself, but while something here takes it: it always knows which. */
import fc from 'fast-check';
import { TextSelection } from 'prosemirror-state';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { leaveByKeyAndPress } from '../../../common/testing/watchPage';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { showInsertMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { blockHandleMenuAction } from '../../base/widgets/chrome/blockHandleMenuAction';
import { endPage, silenceConsole, startPage, vq } from '../testing/startPage';
import { runToolbarItem } from '../toolbar/runToolbarItem';

/**
 * What the host was told last, so a message that never comes leaves the old value and fails the
 * comparison.
 */
let isTaken = false;

// `startPage` has to come first, because the handler is put on the `noteEditor` that exists after
// it.
beforeAll(() => {
  silenceConsole();
  startPage('win');
  (globalThis as Record<string, any>).noteEditor.handlePageEvent = (name: string, info: string) => {
    if (name === 'filterKeyDown') isTaken = JSON.parse(info).esc;
  };
});
afterAll(endPage);

const open = () => {
  vq().setup({ guid: 'g', vqml: '<vq-note><div>ab</div><div>cd</div></vq-note>', editable: true } as any);
  vq().queryCommandValue('content');
};
/**
 * Looked up at each use, so no step holds on to a view from before the last `open`.
 */
const view = () => getEditorInstance()!.view;
/**
 * Follows ProseMirror's way with typed text: the `handleTextInput` handlers are asked first, and
 * the text is inserted here just when none of them takes it. A slash can thus reach whatever
 * listens for it.
 */
const type = (text: string) => {
  const { from, to } = view().state.selection;
  const usual = () => view().state.tr.insertText(text, from, to);
  if (!view().someProp('handleTextInput', take => take(view(), from, to, text, usual)))
    view().dispatch(usual());
};
const select = (from: number, to = from) =>
  view().dispatch(view().state.tr.setSelection(TextSelection.create(view().state.doc, from, to)));
const press = (key: string, keyCode: number) =>
  view().dom.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode, bubbles: true, cancelable: true }));
/**
 * In the note as opened, 1 to 2 spans the `a` of `ab`, so the painter starts from a range and not
 * from a caret.
 */
const paint = (mode: string) => () => {
  select(1, 2);
  vq().execCommand('formatpainter', mode as never);
};
const tool = (cmd: string) => () => {
  const button = document.createElement('button');
  button.dataset.cmd = cmd;
  runToolbarItem(button);
};

/**
 * The keys are what fast-check draws from, so a failing row can be read as a list of actions.
 */
const steps: Record<string, () => unknown> = {
  'the painter, once': paint('onetimeformat'),
  'the painter, until it is ended': paint('countinuousformat'),
  'the painter is ended': () => vq().execCommand('formatpainter', 'cancelformatpainter' as never),
  'a slash': () => type('/'),
  'a letter': () => type('x'),
  'a block’s button': () => blockHandleMenuAction(pluginKeys.insertMenu, view(), 0),
  'the toolbar’s menu': () =>
    dispatchToStore(showInsertMenu({ from: view().state.selection.to, isFromTopMenu: true })),
  'another tool': tool('bold'),
  'a selected word': () => select(1, 2),
  'the mouse is released': () => view().dom.dispatchEvent(new MouseEvent('mouseup', { bubbles: true })),
  'a right click': () => view().dom.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true })),
  Escape: () => press('Escape', 27),
  Enter: () => press('Enter', 13),
  'Escape and a press': () => leaveByKeyAndPress(view().dom.lastElementChild!),
  'the next note': open,
};

test('whatever takes the Escape key gives it back, in whichever way it ends', { timeout: 300_000 }, () =>
  fc.assert(
    fc.asyncProperty(fc.array(fc.constantFrom(...Object.keys(steps)), { maxLength: 6 }), async row => {
      // A row that fails stops before `cleanup`, so the next one, also while fast-check shrinks
      // it, may set up its note over one that is still open.
      open();
      for (const name of row) {
        steps[name]();
        // The host may hear of a change a little after the step, so the comparison is repeated
        // until it holds or times out. What is wanted is computed anew in each attempt.
        await vi.waitFor(() => {
          const isWanted =
            editorStore.getState().insertMenu.show ||
            Boolean(pluginKeys.formatPainter.getState(view().state)?.formatPainterType);
          expect(isTaken, `after ${name}`).toBe(isWanted);
        });
      }
      vq().cleanup();
      // Checked without waiting: the key must be given back by the time `cleanup` returns. An
      // empty row tests this for a note in which nothing was done.
      expect(isTaken, 'after the note').toBe(false);
    }),
    { numRuns: 100 },
  ),
);
