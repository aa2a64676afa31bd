/*
 * Watches the selection and passes it on to the store: selected text opens the bar of formats, and
 * flags tell the top toolbar what is selected. `apply` only counts what has changed; the plugin
 * view compares the counters and starts debounced checks, which read the selection at the time
 * they run. A held mouse button puts the bar off until release, and composing text hides it. On
 * mobile the counters never move, so none of this happens.
 */
import { Plugin, type Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { debounce } from '../../../common/timing/debounce';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { hasLeft } from '../../base/document/selectionRanges';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { showsShared } from '../../base/editor/sharedMetas';
import { hideSelectMenu, showSelectMenu, updateTopMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { hasSelectedText, selectionFlags } from './selectionFlags';

/** What there is to look at again; a new number each time. */
interface SelectMenuState {
  /**
   * Rises when the selection has moved.
   */
  bar: number;
  /**
   * Rises with `bar`, and also when a check is forced, so it is never behind.
   */
  flags: number;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    selectMenu: SelectMenuState;
  }
}

interface SelectMenuMeta {
  /** Whoever moves the selection for its own ends leaves the toolbars as they are. */
  ignoreSelectionChange?: boolean;
  /** Stored marks changed, which move nothing. */
  forceCalc?: boolean;
}

/**
 * With `maxWait` equal to the wait, a long run of calls, such as a drag over text, is still
 * answered along the way and not just at its end.
 */
const atMostEach = (wait: number) => ({ leading: true, maxWait: wait });

function hideBar(): void {
  if (editorStore.getState().selectMenu.show) dispatchToStore(hideSelectMenu());
}

function showForSelection(selection: Selection): void {
  if (selection.$anchor.parent.type.name === 'codeblock') return;
  if (hasSelectedText(selection)) {
    analyticsHelper('popclick_show_selcted', 'note_editor_action');
    dispatchToStore(showSelectMenu({ type: 'long', from: selection.from }));
  } else hideBar();
}

/** Tells the top toolbar what is selected. */
export function updateSelectionFlags(selection: Selection): void {
  // Compared with the store first, so that moving the caret within the same kind of block
  // dispatches nothing.
  const flags = selectionFlags(selection);
  const { topMenu } = editorStore.getState();
  const hasChanged = Object.entries(flags).some(
    ([name, flag]) => topMenu[name as keyof typeof flags] !== flag,
  );
  if (hasChanged) dispatchToStore(updateTopMenu(flags));
}

/** Shows the bar of formats over selected text, and tells the top toolbar what is selected. */
export function selectMenuPlugin(): Plugin<SelectMenuState> {
  let isButtonHeld = false;
  let view: EditorView | undefined;
  // A delayed check can come after the editor is gone; then there is no selection to read and
  // nothing is done.
  const withSelection = (use: (selection: Selection) => void) => () => {
    if (view && !view.isDestroyed) use(view.state.selection);
  };
  const checkFlags = debounce(withSelection(updateSelectionFlags), 50, atMostEach(50));
  const showBar = withSelection(selection => !isButtonHeld && showForSelection(selection));
  const checkBar = debounce(showBar, 50, atMostEach(50));
  const hideWhileComposing = debounce(hideBar, 1000, atMostEach(1000));
  const hasTopMenu = () => !!editorConfig.getConfig()?.topMenuEnabled;

  return new Plugin<SelectMenuState>({
    key: pluginKeys.selectMenu,
    state: {
      init: () => ({ bar: 0, flags: 0 }),
      apply(tr, state, before, after) {
        const meta: SelectMenuMeta | undefined = tr.getMeta(pluginKeys.selectMenu);
        // Returning the same object is the sign for `update` that there is nothing to do.
        if (platform.getIsMobile() || meta?.ignoreSelectionChange) return state;
        const hasMoved =
          before.selection.from !== after.selection.from || before.selection.to !== after.selection.to;
        // Others who write above only push it along: that opens no bar.
        const opensNone = showsShared(tr) && !editorStore.getState().selectMenu.show;
        if (opensNone && !hasLeft(tr, before, after)) return state;
        if (!hasMoved && !meta?.forceCalc) return state;
        // From { bar: 3, flags: 5 } a move leads to 4 and 6, a forced check to 3 and 6.
        return { bar: state.bar + Number(hasMoved), flags: state.flags + 1 };
      },
    },
    view(editorView) {
      view = editorView;
      isButtonHeld = false;
      if (!platform.getIsMobile()) setTimeout(() => hasTopMenu() && checkFlags());
      return {
        update({ state, composing }, before) {
          const now = pluginKeys.selectMenu.getState(state)!;
          const then = pluginKeys.selectMenu.getState(before);
          if (!then || now === then) return;
          // Several transactions may lie between two updates. From 3 and 5 to 4 and 7, flags rose
          // by 2 and bar by 1, so one of them was forced. While composing, only such a change gets
          // through, and it refreshes the flags but not the bar.
          const isForced = now.flags - then.flags > now.bar - then.bar;
          if (composing && !isForced) return;
          if (hasTopMenu()) checkFlags();
          if (now.bar !== then.bar && !composing) checkBar();
        },
        destroy() {
          checkFlags.cancel();
          checkBar.cancel();
          hideWhileComposing.cancel();
          view = undefined;
        },
      };
    },
    props: {
      handleDOMEvents: {
        mousedown(_view, { button }) {
          if (button !== 0 || platform.getIsMobile()) return false;
          isButtonHeld = true;
          // The button may be let go outside the note, or at the end of a drag.
          const released = new AbortController();
          // Aborting removes both listeners at once, whichever event came. The flag must fall
          // before `showBar`, which does nothing while the button is held.
          const onRelease = () => {
            released.abort();
            isButtonHeld = false;
            showBar();
          };
          for (const type of ['mouseup', 'dragend']) {
            // Captured at the document, so a handler further down that stops the event can't leave
            // the button counted as held.
            document.addEventListener(type, onRelease, { capture: true, signal: released.signal });
          }
          return false;
        },
        compositionstart() {
          if (!platform.getIsMobile()) hideWhileComposing();
          return false;
        },
      },
    },
  });
}
