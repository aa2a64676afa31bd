/*
 * Keeps the outline in the plugin state and mirrors it to the store, from which the panels are
 * shown. Messages on the plugin key open or close it, ask for a new tree or set the current
 * heading. While it is open, edits renew the tree, and caret moves or page scrolling choose the
 * current heading. The view part sends the results to the store with a short delay, and turns
 * scrolling back into transactions.
 */
import { type EditorState, Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { debounce } from '../../common/timing/debounce';
import { platform } from '../base/config/platform';
import { type HeadingTree, headingTreeOf } from '../base/document/HeadingTree';
import { pluginKeys } from '../base/editor/pluginKeys';
import { boxInWindow } from '../base/geometry/domGeometry';
import {
  foldContentNavBar,
  unfoldContentNavBar,
  updateCurrentPosAt,
  updateTableContentNavBar,
} from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';

interface TocState {
  /** Only kept up while the panel is open. */
  tree: HeadingTree | null;
  /**
   * This flag leads: the one in the store is brought in line with it after each update.
   */
  navBarFolded: boolean;
  /** Where the heading stands that the reader is at. */
  currentPosAt: number | null;
}

declare module '../base/editor/pluginKeys' {
  interface PluginStates {
    tableContent: TocState;
  }
}

type TocMeta =
  | { type: 'folded'; payload: boolean }
  | { type: 'updateTableContentList'; payload: null }
  | { type: 'updateCurrentPosAt'; payload: number | null };

const tocOf = (state: EditorState): TocState => pluginKeys.tableContent.getState(state)!;

/**
 * One flag for the whole module, so it holds for all editors on the page. The scroll follower
 * reads it when it runs, not when the scroll event arrives.
 */
let isLocked = false;

/** While the page scrolls to a heading that was chosen, that heading stays the current one. */
export function lockScrollHandler(locked: boolean): void {
  isLocked = locked;
}

/** The heading with the caret while it is on screen, or else the first one there. */
function headingOnScreen(view: EditorView, tree: HeadingTree): number | null {
  const { doc, selection } = view.state;
  const { left, top, bottom } = boxInWindow(view, view.dom.getBoundingClientRect());
  // One pixel inside the left padding, so that the point hits the content and not the margin.
  const x = left + Number.parseFloat(getComputedStyle(view.dom).paddingLeft) + 1;
  const toolbar = document.getElementById('topmenu-container')?.getBoundingClientRect().bottom ?? 0;
  // The position before the outermost block at that height, or undefined where the view finds
  // none.
  const blockAt = (y: number) => {
    const found = view.posAtCoords({ left: x, top: y });
    if (!found) return undefined;
    const $pos = doc.resolve(found.pos);
    return $pos.depth ? $pos.before(1) : $pos.pos;
  };
  const highest = Math.max(40, toolbar + 1);
  const lowest = window.innerHeight - 50;
  // Where the note begins below the upper line or ends above the lower one, its own start or end
  // is the limit, as there is no block at that height to ask for.
  const from = top > highest ? 0 : blockAt(highest);
  const to = bottom < lowest ? doc.content.size : blockAt(lowest);
  if (from === undefined || to === undefined) return null;
  const { $head } = selection;
  const own = $head.depth && $head.node(1).type.name === 'h' ? $head.before(1) : null;
  // Both limits count as on screen, so the caret's own heading wins even when its block is the
  // first or last one there.
  return own !== null && own >= from && own <= to ? own : tree.headingWithin(from, to);
}

/** Keeps the outline of the note's headings, and which of them the reader is at. */
export function tocPlugin(): Plugin<TocState> {
  return new Plugin<TocState>({
    key: pluginKeys.tableContent,
    state: {
      init: () => ({ tree: null, navBarFolded: true, currentPosAt: null }),
      // The order matters: the old position is mapped first, then the caret may replace it, and a
      // position sent by message comes last and wins.
      apply(tr, before, _old, { doc, selection }) {
        const meta: TocMeta | undefined = tr.getMeta(pluginKeys.tableContent);
        // Typing costs nothing while the outline is closed. The tree may grow old meanwhile, which
        // is why opening builds it anew.
        if (before.navBarFolded && !meta) return before;
        const toc = { ...before };
        if (toc.currentPosAt !== null) toc.currentPosAt = tr.mapping.map(toc.currentPosAt);
        if (meta?.type === 'folded') toc.navBarFolded = meta.payload;
        const isOpened = before.navBarFolded && !toc.navBarFolded;
        if (!toc.navBarFolded && (tr.docChanged || isOpened || meta?.type === 'updateTableContentList')) {
          const tree = headingTreeOf(doc);
          // An equal tree keeps its old object, so `publish` finds nothing new to send.
          if (!toc.tree?.isLike(tree)) toc.tree = tree;
        }
        // A selected range leaves the current heading as it was.
        const hasCaret = selection instanceof TextSelection && selection.empty;
        if (toc.tree && hasCaret && (tr.selectionSet || isOpened)) {
          toc.currentPosAt = toc.tree.headingBefore(selection.from);
        }
        if (meta?.type === 'updateCurrentPosAt') toc.currentPosAt = meta.payload;
        return toc;
      },
    },
    view(view) {
      // The plugin state starts folded, while the store may still say otherwise.
      if (!editorStore.getState().tableContentNavBar.folded) dispatchToStore(foldContentNavBar());
      // Reads the state when it runs, so a delayed call sends the newest values.
      const publish = debounce(
        () => {
          const { tree, currentPosAt, navBarFolded } = tocOf(view.state);
          const shown = editorStore.getState().tableContentNavBar;
          if (navBarFolded) return;
          if (shown.tableContentData !== tree) dispatchToStore(updateTableContentNavBar(tree));
          if (shown.currentPosAt !== currentPosAt) dispatchToStore(updateCurrentPosAt(currentPosAt));
        },
        50,
        { leading: true, maxWait: 50 },
      );
      const follow = debounce(
        () => {
          const { tree, navBarFolded, currentPosAt } = tocOf(view.state);
          if (isLocked || !tree || navBarFolded) return;
          const payload = headingOnScreen(view, tree);
          // Without this, scrolling within one section would dispatch a transaction each time.
          if (payload === currentPosAt) return;
          view.dispatch(
            view.state.tr.setMeta(pluginKeys.tableContent, { type: 'updateCurrentPosAt', payload }),
          );
        },
        20,
        { leading: true, maxWait: 20 },
      );
      // Scroll events of inner elements do not bubble, so this follows the page itself.
      if (!platform.getIsMobile()) document.addEventListener('scroll', follow, { passive: true });
      return {
        update({ state }) {
          const { navBarFolded } = tocOf(state);
          if (!navBarFolded) publish();
          if (navBarFolded === editorStore.getState().tableContentNavBar.folded) return;
          dispatchToStore(navBarFolded ? foldContentNavBar() : unfoldContentNavBar());
        },
        // Delayed calls are cancelled, or they would reach for a view that is gone.
        destroy() {
          document.removeEventListener('scroll', follow);
          publish.cancel();
          follow.cancel();
          dispatchToStore(foldContentNavBar());
        },
      };
    },
  });
}
