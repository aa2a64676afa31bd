import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { leaveWord } from '../../../common/dom/inputMethod';
import { drawAnew, leaveComposition, unobserved } from './frameworkInternals';
import { writeOnSoon } from './writeOnSoon';

/** The line in which a word may be composed is about to be another. */
export function leaveComposedLine(view: EditorView): void {
  if (!view.composing || !browserChecks.isWebKit) return;
  leaveComposition(view);
  unobserved(view, () => leaveWord(view.dom));
  drawAnew(view);
  writeOnSoon(view);
}
