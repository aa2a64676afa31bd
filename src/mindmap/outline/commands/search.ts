import { flushSync } from 'react-dom';
import type { Untie } from '../../../common/note/NoteLife';
import { parseJson } from '../../../common/text/parseJson';
import { noteLives } from '../../base/noteLives';
import { markWord } from '../../base/search/markWords';
import { searchSoon } from '../../base/search/searchSoon';
import { NODE_CONTENT_CLASSNAME } from '../constants';
import { treeContainer } from '../nodeElements';
import { cancelAllSelectedNodes, hideHighlighBar, showHighlighBar } from '../store/actions';
import { appStore } from '../store/appStore';

const { dispatch, getState } = appStore;
let stopWaiting: Untie | undefined;
let unlock: Untie | undefined;

/** Marks the words in the shown texts; the outline can't be edited while the marks show. */
function highlight(words: readonly string[]): void {
  // The text that was being written must stand in its row before it is marked.
  flushSync(() => {
    dispatch(cancelAllSelectedNodes());
    unlock = noteLives.current.access.lock();
    dispatch(showHighlighBar());
  });
  for (const text of treeContainer()?.querySelectorAll(`.${NODE_CONTENT_CLASSNAME}`) ?? [])
    for (const word of words) markWord(text, word);
  window.scrollTo(0, 0);
}

/** The texts are drawn anew, without marks. */
export function removeMarks(): void {
  if (!getState().highlightBar.visible) return;
  dispatch(hideHighlighBar());
  unlock?.();
}

/** Ends the search, also one that is still waiting for more letters. */
export function destroyHighlightBar(): boolean {
  stopWaiting?.();
  removeMarks();
  return true;
}

export function find(_name: string, value: string | unknown[]): void {
  const { life } = getState();
  stopWaiting?.();
  if (!life) return;
  stopWaiting = searchSoon(life, () => {
    const words = typeof value === 'string' ? parseJson(value) : value;
    removeMarks();
    return Array.isArray(words) ? () => highlight(words.map(String)) : undefined;
  });
}
