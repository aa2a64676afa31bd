import { isEmpty } from '../base/dom/emptiness';
import { isTextNode, isWhitespaceNode } from '../base/dom/nodeKinds';
import { blockAncestor, closest } from '../base/dom/walkNodes';
import { CELL_HTML } from '../base/structure/tableDefs';

/** Takes a check box out, and the blanks that kept its text apart. */
export function removeTodo(checkbox: HTMLElement | null): void {
  if (!checkbox?.parentNode) return;
  let next = checkbox.nextSibling;
  while (next && isWhitespaceNode(next)) next = next.nextSibling;
  if (isTextNode(next)) {
    const text = next.data.trimStart();
    if (text) next.data = text;
    else next.remove();
  }
  const cell = closest(checkbox, 'td, th');
  const line = blockAncestor(checkbox);
  checkbox.remove();
  // The caret needs a line to stand in.
  if (cell && isEmpty(cell)) cell.innerHTML = CELL_HTML;
  else if (line && isEmpty(line) && !line.querySelector('br')) line.append(document.createElement('br'));
}
