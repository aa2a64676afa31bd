/*
 * Answers the drag code's questions about list items: which item a pointer beside the text hints
 * at, which nodes go along, what rectangle surrounds them and what picture follows the pointer.
 * The dragged nodes and the picture both start from getValidDraggedItems, so they agree on what
 * moves.
 */
import { cutTo } from '../../../common/text/cutTo';
import { inlineRect } from '../dom/inlineRect';
import { isList } from '../dom/nodeKinds';
import { windowRect } from '../dom/zoom';
import type { DragProvider } from '../drag/DragProvider';
import { itemFor } from './listQueries';

/** An item moves with the lists that follow it. */
export function getValidDraggedItems(node: Node | null): HTMLElement[] {
  const item = itemFor(node);
  const items = item ? [item] : [];
  // Nested lists stand after their item, not inside it, so the unbroken run of lists holds what is
  // nested under it; the next li ends the run.
  for (let next = item?.nextElementSibling; isList(next); next = next.nextElementSibling) items.push(next);
  return items;
}

function ghostLine(list: Element, item: Element, level: number): HTMLElement {
  // Sibling lists don't count towards the number: in li, ul, li the second li gets 2.
  const sign =
    list.localName === 'ul'
      ? '•    '
      : `${[...item.parentElement!.children].filter(each => !isList(each)).indexOf(item) + 1}.  `;
  const indent = '    '.repeat(level);
  const text = item.textContent ?? '';
  // At level 2 the indent takes 8 characters and leaves 12 for the text; the sign is not counted.
  const room = 20 - indent.length;
  const line = document.createElement('div');
  line.textContent = indent + sign + cutTo(text, room) + (text.length > room ? '...' : '');
  return line;
}

export const listDrag: DragProvider = {
  /** The sign is no node: it stands left of its item's box. WebKit counts it to the item's first line. */
  getHintedNode({ target, clientX, clientY }) {
    const element = target as Element;
    const item = isList(element)
      ? [...element.children].find(child => {
          const { top, bottom } = windowRect(child);
          return child.matches('li') && top <= clientY && clientY < bottom;
        })
      : itemFor(element);
    if (!item) return null;
    const away = windowRect(item).left - clientX;
    // With the item's left edge at 100, a pointer at 80 is 20 away and hints at it; one at 96 is 4
    // away and does not.
    return away > 5 && away < 26 ? item : null;
  },

  getDraggableTarget: itemFor,

  getDragContentTypes: () => ['LIST'],

  // A nested list is handed over as its items at every depth, not as the list element.
  getDraggedNodes: ({ target }) =>
    getValidDraggedItems(target).flatMap(each =>
      each.matches('li') ? each : [...each.querySelectorAll('li')],
    ),

  getHintRect({ draggedNodes }) {
    const boxes = (draggedNodes as HTMLElement[]).map(inlineRect);
    const { top, left } = boxes[0];
    const width = Math.max(...boxes.map(({ right }) => right)) - left;
    return { top, left, width, height: boxes.at(-1)!.bottom - top };
  },

  getGhostImage(target) {
    const [item, ...lists] = getValidDraggedItems(target);
    const first = ghostLine(item.parentElement!, item, 0);
    if (!lists.length) {
      first.className = 'vq-dragdrop-listitem-ghost';
      return first;
    }
    const ghost = document.createElement('div');
    ghost.className = 'vq-dragdrop-list-ghost';
    ghost.append(first);
    // At most 25 lines: the item's own, and three for each of eight lists. A list among the
    // children shows only its first element.
    for (const list of lists.slice(0, 8))
      for (const child of [...list.children].slice(0, 3)) {
        const inner = child.matches('ul, ol') && child.firstElementChild;
        ghost.append(inner ? ghostLine(child, inner, 2) : ghostLine(list, child, 1));
      }
    return ghost;
  },
};
