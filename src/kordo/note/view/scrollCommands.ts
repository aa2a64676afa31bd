/*
 * Scrolls the page on command: to a pixel, to the bottom, or to the caret. Jumps to a fixed place
 * go through scrollPage, which first ends any following of a moving place and then sets the scroll
 * position. Commands act only when they are given a dispatch; without one they change nothing and
 * answer true. In those that guard their work, a failure is logged and becomes false instead of
 * reaching the caller.
 */
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { debounce } from '../../../common/timing/debounce';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { finishLayout } from '../../base/geometry/pendingLayout';
import { scrollOnPurpose } from '../../base/geometry/placeKeeping';
import { scrollingPage, scrollingWindow } from '../../base/geometry/scrollingWindow';
import { caretScrollTop, scrollCaretIntoView } from '../../base/geometry/scrollToCaret';
import { scrollToMovingPlace, stopFollowingPlace } from '../../base/geometry/scrollToMovingPlace';
import { expandMobileContainer } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

const log = getLogger('scroll');

/**
 * The view's state is read when the 200 ms are over, not when the command came, so the selection
 * that counts is the one at that later moment. Without a last touch in the text, or with a
 * selection that isn't text, nothing scrolls and the focus stays where it is.
 */
const scrollSelection = debounce((view: EditorView) => {
  const { latestTouchInText } = view as { latestTouchInText?: boolean };
  if (!latestTouchInText || !(view.state.selection instanceof TextSelection)) return;
  view.dispatch(view.state.tr.scrollIntoView());
  view.focus();
}, 200);

/** On iOS the keyboard comes late: the caret scrolls once a burst of these has ended. */
export const scrollIntoViewCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    if (dispatch && platform.getIsIos()) scrollSelection(view);
    return true;
  },
  queryCommandEnabled: () => false,
};

/**
 * The callback is asked for each element separately, so it may answer from that element's own
 * measures, as scrollToBottomCommand does with scrollHeight. Both elements are set because which
 * of them scrolls the page depends on the document's mode. The browser cuts a value that is too
 * large down to the lowest possible position.
 */
export function scrollPage(top: (element: HTMLElement) => number): boolean {
  try {
    stopFollowingPlace();
    scrollOnPurpose(() => {
      const { documentElement, body } = scrollingWindow().document;
      for (const element of [documentElement, body]) element.scrollTop = top(element);
    });
    return true;
  } catch (error) {
    log.error(error);
    return false;
  }
}

export const setScrollTopCommand: CommandModule = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    // Pixels count in the note as it will stand.
    if (Number(value) > 0) finishLayout();
    // The value may be a number or its text: "120" scrolls to 120.
    return scrollPage(() => Number(value));
  },
};

export const scrollToBottomCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    if (!dispatch) return true;
    // This has to come before the following below begins, since scrollPage calls
    // stopFollowingPlace and would end it at once.
    if (!scrollPage(({ scrollHeight }) => scrollHeight)) return false;
    const page = scrollingPage();
    // The place is given as a function because the height can still change. A page 3000 pixels
    // high in a window of 800 has its bottom at 2200.
    scrollToMovingPlace(view, () => page.scrollHeight - page.clientHeight, 'instant');
    return true;
  },
};

export const scrollToCursorCommand: CommandModule<number> = {
  execCommand({ value: offset, dispatch }) {
    if (!dispatch) return true;
    try {
      // Only a missing offset becomes 60; an offset of 0 is kept.
      scrollCaretIntoView(offset ?? 60, () => {}, true);
      return true;
    } catch (error) {
      log.error(error);
      return false;
    }
  },
  queryCommandValue({ value: offset }) {
    try {
      return caretScrollTop(offset ?? 60);
    } catch (error) {
      log.error('scrollToCursor: 获取光标位置失败', error);
      return false;
    }
  },
};

export const expandMobileContainerCommand: CommandModule = {
  execCommand({ dispatch }) {
    if (dispatch) dispatchToStore(expandMobileContainer());
    return true;
  },
  queryCommandEnabled: () => false,
};
