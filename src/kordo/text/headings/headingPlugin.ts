import { keydownHandler } from 'prosemirror-keymap';
import type { Node, Slice } from 'prosemirror-model';
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import type { EditorProps, EditorView } from 'prosemirror-view';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { applyFoldedBlocks, FoldState } from '../../base/blocks/foldedBlocks';
import { dropPointAfterFoldedSection, selectFoldedSection } from '../../base/blocks/headingFolds';
import { dropPointAt } from '../../base/clipboard/dropPointAt';
import { throttledKey } from '../../base/commands/throttledKey';
import { platform } from '../../base/config/platform';
import type { DropAnswer } from '../../base/editor/viewHooks';
import { HeadingView } from './HeadingView';
import { headingBackspace, headingDelete, headingEnter } from './headingKeys';
import { HiddenBlocks } from './hiddenBlocks';

/** Tells a heading that the note starts with it, in the web views whose "Select All" minds that. */
export const topHeadingPlugin = () =>
  new Plugin({
    props: {
      decorations({ doc }) {
        const first = doc.firstChild;
        if (first?.type.name !== 'h' || !(platform.getIsMac() || platform.getIsIos())) return null;
        return DecorationSet.create(doc, [Decoration.node(0, first.nodeSize, {}, { inDocTopHeading: true })]);
      },
    },
  });

/** The heading, when a slice is one folded heading. */
function foldedHeading({ content, openStart, openEnd }: Slice): Node | null {
  const node = content.childCount === 1 && openStart === 0 && openEnd === 0 ? content.firstChild : null;
  return node?.type.name === 'h' && node.attrs.opened === FoldState.Close ? node : null;
}

const sectionOf = (view: EditorView, heading: Node | null) =>
  heading && selectFoldedSection(view.state, heading.attrs.blockId, heading);

/** Folded headings take their hidden section along. A block that can't hold it refuses the drop. */
function dropFolded(view: EditorView, slice: Slice, depth: number): true | DropAnswer | undefined {
  const section = sectionOf(view, foldedHeading(slice));
  if (section && depth > 0) return true;
  return section ? { tr: section.tr, slice: section.slice } : undefined;
}

/** The binding of a shared document hands over what it is about to show. */
interface SyncProps {
  onYFragmentSyncToDocBefore(
    view: EditorView,
    tr: Transaction,
    fragment: unknown,
    options: { firstRender?: boolean; forceRender?: boolean },
  ): void;
}

const syncProps: SyncProps = {
  onYFragmentSyncToDocBefore(_view, tr, _fragment, { firstRender, forceRender }) {
    if (firstRender || forceRender) applyFoldedBlocks(tr);
  },
};

export const headingKey = new PluginKey<HiddenBlocks>('heading');

/** Headings that fold: what is below a folded one is hidden, and goes with it. */
export const headingPlugin = () =>
  new Plugin<HiddenBlocks>({
    key: headingKey,
    state: {
      init: (_config, { doc }) => HiddenBlocks.of(doc),
      apply: (tr, hidden) => hidden.apply(tr),
    },
    props: {
      ...(syncProps as EditorProps),
      nodeViews: {
        h: (node, view, getPos, decorations) => new HeadingView(node, view, getPos, decorations),
      },
      decorations: state => headingKey.getState(state)?.decorations,
      handleKeyDown: keydownHandler({
        Enter: throttledKey(headingEnter),
        Backspace: throttledKey(headingBackspace),
        Delete: headingDelete,
      }),
      handleDropCursor(view, candidate) {
        const slice = view.dragging?.slice;
        const heading = candidate !== null && slice ? foldedHeading(slice) : null;
        if (!heading || candidate === null || view.state.doc.resolve(candidate).depth === 0) return;
        return sectionOf(view, heading) ? { target: null } : undefined;
      },
      handleDropEvent(view, event, slice, _dragging, $pos, original) {
        const $target = view.state.doc.resolve(dropPointAt(view, event, $pos.pos, slice));
        // What was made to fit the place may be no heading any more.
        const answer = dropFolded(view, original, $target.depth);
        if (answer === true) return true;
        const behind = dropPointAfterFoldedSection($target);
        return answer || behind ? { ...answer, ...behind } : undefined;
      },
    },
  });
