import { keydownHandler } from 'prosemirror-keymap';
import { type EditorState, NodeSelection, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { codeBlockFor } from '../../base/blocks/codeBlocks';
import { isFolded } from '../../base/blocks/foldedBlocks';
import { openFoldedAncestors } from '../../base/blocks/headingFolds';
import { changedRanges } from '../../base/document/selectionRanges';
import { isPressed } from '../../base/editor/frameworkInternals';
import { bringsDropped, isDrop, isNoChange, showsShared } from '../../base/editor/sharedMetas';
import { revealBeside } from './headingKeys';
import { headingKey } from './headingPlugin';

/** What is to be revealed. */
interface Hidden {
  /** Counts the times that the writer's own doing has left the caret in a hidden block. */
  carets: number;
  /** Blocks that a change, also of somebody else, has put under a folded heading. */
  blocks: readonly number[];
}

const key = new PluginKey<Hidden>('reveal');

/** A folded heading that is dropped brings its section along as it is. */
function bringsFold(tr: Transaction): boolean {
  if (!isDrop(tr)) return false;
  let found = false;
  for (const { from, to } of changedRanges(tr))
    tr.doc.nodesBetween(from, to, (node, pos) => {
      found ||= pos >= from && isFolded(node);
      return !found;
    });
  return found;
}

function isWritersOwn(tr: Transaction): boolean {
  if (showsShared(tr)) return false;
  return (tr.docChanged || tr.selectionSet) && !bringsFold(tr);
}

function isCaretHidden(state: EditorState): boolean {
  const { selection } = state;
  const { $from, empty } = selection;
  if (!empty && !(selection instanceof NodeSelection || selection instanceof CellSelection)) return false;
  const code = codeBlockFor($from, false);
  return (code !== null && isFolded(code.node)) || !!headingKey.getState(state)?.hides($from);
}

/**
 * A command that takes words out of a folded heading leaves them selected under it. What is put in or pasted at the start
 * of the next heading comes to belong to it, too, and the caret stays below that.
 */
function changedOutOfSight(tr: Transaction, state: EditorState): number[] {
  const hidden = headingKey.getState(state);
  if (!tr.docChanged || !isWritersOwn(tr) || !hidden) return [];
  const { $from, $to } = state.selection;
  const line = $from.before(1);
  if (hidden.hides($from) && hidden.hides($to)) return [line];
  const isPutAbove = bringsDropped(tr) && changedRanges(tr).some(({ from, to }) => from < line && line <= to);
  return isPutAbove && hidden.hides(state.doc.resolve(line - 1)) ? [line - 1] : [];
}

function followHidden(tr: Transaction, hidden: Hidden, state: EditorState): Hidden {
  // Who folds a heading wants its section to be hidden.
  if (isNoChange(tr)) return hidden.blocks.length ? { ...hidden, blocks: [] } : hidden;
  const isCaret = isWritersOwn(tr) && isCaretHidden(state);
  const swallowed = [
    ...((tr.docChanged && headingKey.getState(state)?.swallowed) || []),
    ...changedOutOfSight(tr, state),
  ];
  if (!isCaret && !swallowed.length && !hidden.blocks.length) return hidden;
  const known = hidden.blocks.map(pos => tr.mapping.map(pos));
  return { carets: hidden.carets + Number(isCaret), blocks: [...known, ...swallowed] };
}

/** Where the writer's own doing has led the caret, it is scrolled to, whatever opens the fold. */
function reveal(view: EditorView, isLed = false): void {
  if (view.isDestroyed) return;
  for (const pos of key.getState(view.state)?.blocks ?? []) openFoldedAncestors(view, pos);
  const isHidden = isCaretHidden(view.state);
  if (isHidden) openFoldedAncestors(view, view.state.selection.from);
  if (isHidden || isLed) view.dispatch(view.state.tr.scrollIntoView());
}

/** Nobody writes where it can't be seen, and no text goes out of sight: a fold opens when either would happen. */
export const revealPlugin = () =>
  new Plugin<Hidden>({
    key,
    state: {
      init: () => ({ carets: 0, blocks: [] }),
      apply: (tr, hidden, _, state) => followHidden(tr, hidden, state),
    },
    view: () => ({
      update(view, before) {
        const [was, is] = [before, view.state].map(state => key.getState(state)!);
        // In a change of its own, which is no part of what undo takes back.
        if (is !== was) queueMicrotask(() => reveal(view, is.carets > was.carets));
      },
    }),
    props: {
      handleDOMEvents: {
        // A press leads elsewhere.
        focus(view) {
          if (!isPressed(view)) queueMicrotask(() => reveal(view));
          return false;
        },
      },
      handleKeyDown: keydownHandler({
        Backspace: revealBeside(-1),
        Delete: revealBeside(1),
      }),
    },
  });
