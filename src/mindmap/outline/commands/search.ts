import { parseJson } from '../../../common/text/parseJson';
import { debounce } from '../../../common/timing/debounce';
import { markWord } from '../../base/search/markWords';
import { NODE_CONTENT_CLASSNAME, ROOT_NODE_CLASSNAME } from '../constants';
import {
  cancelAllSelectedNodes,
  changeReadonlyStatus,
  hideHighlighBar,
  showHighlighBar,
  updateHighlightPositon,
} from '../store/actions';
import { appStore } from '../store/appStore';

const { dispatch, getState } = appStore;
/** An outline that was read-only before the search stays so. */
let wasReadonly = false;

/** Marks the words in the shown texts; the outline can't be edited while the marks show. */
function highlight(words: readonly string[]): void {
  wasReadonly = getState().readonly;
  // The marks belong to texts as they are shown, not to one that is being written.
  dispatch(cancelAllSelectedNodes());
  dispatch(changeReadonlyStatus(true));
  const root = document.querySelector(`.${ROOT_NODE_CLASSNAME}`);
  for (const text of root?.querySelectorAll(`.${NODE_CONTENT_CLASSNAME}`) ?? [])
    for (const word of words) markWord(text, word);
  const marks = [...(root?.querySelectorAll('.highlight') ?? [])];
  const first = marks[0]?.getBoundingClientRect();
  window.scrollTo(0, 0);
  const positions = marks.map(mark => mark.getBoundingClientRect().top);
  if (first && positions[0] > window.innerHeight) marks[0].scrollIntoView({ block: 'center' });
  dispatch(showHighlighBar());
  dispatch(updateHighlightPositon(positions));
}

/** Ends the search: the texts are drawn anew, without marks. */
export function destroyHighlightBar(): boolean {
  if (getState().highlightBar.visible) {
    dispatch(hideHighlighBar());
    dispatch(changeReadonlyStatus(wasReadonly));
  }
  return true;
}

export const find = debounce((_name: string, value: string) => {
  const words = parseJson(value);
  destroyHighlightBar();
  setTimeout(() => {
    // The outline may have left the page meanwhile.
    if (Array.isArray(words) && getState().data.id) highlight(words.map(String));
  }, 100);
}, 500);
