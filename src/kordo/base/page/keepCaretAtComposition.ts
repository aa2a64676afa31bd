import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';

/**
 * Chromium reckons where the caret goes after a composition's first letter before it tells that one begins. If
 * the page changes in between, the caret misses that letter, which then stays in the text beside the word.
 * For whoever takes the selection away as a composition starts.
 */
export function keepCaretAtComposition(view: EditorView): void {
  // WebKit knows the composed letters by their being selected just then: a caret would end the composition.
  if (browserChecks.isWebKit) return;
  const selection = getSelection();
  const { $from } = view.state.selection;
  const line = view.domAtPos($from.start()).node;
  if (!selection?.focusNode || !line.contains(selection.focusNode)) return;
  const before = new Range();
  before.setStart(line, 0);
  before.setEnd(selection.focusNode, selection.focusOffset);
  const start = before.toString().length;
  const putBack = (event: Event) => {
    let rest = start + ((event as InputEvent).data?.length ?? 0);
    const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT);
    for (let text = texts.nextNode(); text instanceof Text; text = texts.nextNode()) {
      if (rest <= text.length) return selection.collapse(text, rest);
      rest -= text.length;
    }
  };
  // Before any other listener, after which the framework reads the page.
  window.addEventListener('input', putBack, { capture: true, once: true });
  setTimeout(() => window.removeEventListener('input', putBack, true));
}
