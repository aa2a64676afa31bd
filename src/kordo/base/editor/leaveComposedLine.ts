import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { leaveWord } from '../../../common/dom/inputMethod';
import { drawAnew, leaveComposition, unobserved } from './frameworkInternals';
import { writeOnSoon } from './writeOnSoon';

/** The line in which a word may be composed is about to be another. */
export function leaveComposedLine(view: EditorView): void {
  if (!view.composing || !browserChecks.isWebKit) return;
  letGo(view);
  writeOnSoon(view);
}

/** Before the text loses the focus: Safari's engine would write the next word over one that is still composed there. */
export function endWord(view: EditorView): void {
  if (!view.composing || !browserChecks.isWebKit) return;
  letGo(view);
  view.updateState(view.state);
}

export function blurText(view: EditorView): void {
  endWord(view);
  view.dom.blur();
}

function letGo(view: EditorView): void {
  leaveComposition(view);
  unobserved(view, () => leaveWord(view.dom));
  drawAnew(view);
}
