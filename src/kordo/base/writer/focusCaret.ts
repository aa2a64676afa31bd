import type { EditorView } from 'prosemirror-view';
import { codeBlockAround } from '../blocks/codeBlocks';
import { eventBus } from '../config/eventBus';

/**
 * Code is a field of its own, with a caret that would come to its start if the focus came by way of the note. Answers
 * whether one can write.
 */
export function focusCaret(view: EditorView): boolean {
  const code = codeBlockAround(view.state.selection.$from);
  if (code === undefined) view.focus();
  else eventBus.trigger('focusCodeblock', code);
  return code !== undefined || view.hasFocus();
}
