import { keydownHandler } from 'prosemirror-keymap';
import { type EditorState, NodeSelection, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { openFoldedAncestors } from '../../base/blocks/headingFolds';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { showsShared } from '../../base/editor/sharedMetas';
import { revealBeside } from './headingKeys';
import { headingKey } from './headingPlugin';

/** Counts the times that the writer's own doing has left the caret in a hidden block. */
const key = new PluginKey<number>('reveal');

function isWritersOwn(tr: Transaction): boolean {
  if (showsShared(tr) || tr.getMeta(pluginKeys.changes)?.ignoreChanged) return false;
  // A folded heading that is dropped brings its section along as it is.
  return (tr.docChanged || tr.selectionSet) && tr.getMeta('uiEvent') !== 'drop';
}

function isCaretHidden(state: EditorState): boolean {
  const { selection } = state;
  return (
    (selection.empty || selection instanceof NodeSelection) &&
    !!headingKey.getState(state)?.hides(selection.$from)
  );
}

function reveal(view: EditorView): void {
  if (view.isDestroyed || !isCaretHidden(view.state)) return;
  openFoldedAncestors(view, view.state.selection.from);
  view.dispatch(view.state.tr.scrollIntoView());
}

/** Nobody writes where it can't be seen: a fold opens when an edit or the caret lands in it. */
export const revealPlugin = () =>
  new Plugin<number>({
    key,
    state: {
      init: () => 0,
      apply: (tr, count, _, state) => (isWritersOwn(tr) && isCaretHidden(state) ? count + 1 : count),
    },
    view: () => ({
      update(view, before) {
        // In a change of its own, which is no part of what undo takes back.
        if (key.getState(view.state) !== key.getState(before)) queueMicrotask(() => reveal(view));
      },
    }),
    props: {
      handleKeyDown: keydownHandler({
        Backspace: revealBeside(-1),
        Delete: revealBeside(1),
      }),
    },
  });
