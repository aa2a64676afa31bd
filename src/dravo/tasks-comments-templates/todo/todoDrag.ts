import { isBlockNode, matches } from '../../base/dom/nodeKinds';
import { getAncestor } from '../../base/dom/walkNodes';
import { allTodos, isTodo } from './todo';

/** A check box is the handle of its whole line. */
export function getDraggableTarget(node: Node | null): HTMLElement | null {
  const block = isTodo(node) ? getAncestor(node, isBlockNode, true) : null;
  return matches(block, 'div') ? block : null;
}

/** The line as it follows the pointer: its text without formatting. */
export function getGhostImage(line: HTMLElement): HTMLElement {
  const ghost = line.cloneNode(true) as HTMLElement;
  const [checkbox] = allTodos(ghost);
  ghost.textContent = line.textContent;
  if (checkbox) ghost.prepend(checkbox);
  ghost.classList.add('vq-dragdrop-todoitem-ghost');
  return ghost;
}

/** As wide as what stands in the line, not as the note. */
export function getHintRect(line: HTMLElement): DOMRect {
  const { display } = line.style;
  line.style.display = 'inline-block';
  const rect = line.getBoundingClientRect();
  line.style.display = display;
  if (!line.getAttribute('style')) line.removeAttribute('style');
  return rect;
}
