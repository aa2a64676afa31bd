import { zeroWidthSpace } from '../dom/emptiness';
import { loosenAround } from '../dom/mendBlanks';
import type { Editor } from '../editor/Editor';

/** Puts what is being typed behind an element, into whose end the browser would write it. */
export function typeBehind(
  editor: Editor,
  element: Element,
  event: InputEvent,
  wrap: (text: Text) => Node,
): void {
  event.preventDefault();
  editor.dispatchBeforeChange();
  const text = document.createTextNode(event.data!.replaceAll(zeroWidthSpace, '').replace(/ $/, '\u00a0'));
  element.after(wrap(text));
  editor.selection.select(text, text.length);
  editor.caretFormat.write(text);
  loosenAround(text, 0, text.length);
  editor.dispatchChange();
}
