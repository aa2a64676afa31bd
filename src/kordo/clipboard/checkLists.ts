import { makeBox } from '../../common/foreignMarkup/foreignBoxes';
import { getStyleProperty, removeStyleProperty } from '../base/vqml/styles';
import { updateStyle } from './updateStyle';

const box = 'span[data-vq-todo], span[style*="-vq-todo:"]';

/** The check box that an item's text starts with. */
function leadingBox(item: Element): Element | null {
  let first: ChildNode | null = item.firstChild;
  while (first instanceof Element && !first.matches(box)) first = first.firstChild;
  return first instanceof Element ? first : null;
}

/** Other programs know no check lists: each item starts with its box as text. */
export function todoListsToCheckboxSpans(root: Element): void {
  for (const list of root.querySelectorAll('ul[style*="--vq-todo:"], ul[data-todo]')) {
    for (const item of list.children) {
      if (item.localName !== 'li') continue;
      const checked =
        getStyleProperty(item.getAttribute('style'), '--vq-checked') ?? item.getAttribute('data-checked');
      updateStyle(item, style => removeStyleProperty(style, '--vq-checked'));
      item.removeAttribute('data-checked');
      const block = item.firstElementChild ?? item.appendChild(root.ownerDocument.createElement('div'));
      const first = block.firstChild;
      if (first instanceof Element && first.matches(`vq-todo, ${box}`)) continue;
      block.prepend(makeBox(item, checked === 'true'));
    }
    updateStyle(list, style => removeStyleProperty(style, '--vq-todo'));
    list.removeAttribute('data-todo');
  }
}

/** In a check list every item has a box: where a list has some, those without are lists of their own. */
function partItemsWithoutBox(list: Element): void {
  let last: boolean | undefined;
  for (const child of Array.from(list.children)) {
    if (child.localName !== 'li') continue;
    const hasBox = !!leadingBox(child);
    if (last !== undefined && hasBox !== last) {
      const rest = list.cloneNode() as Element;
      const { childNodes } = list;
      rest.append(...Array.from(childNodes).slice(Array.from(childNodes).indexOf(child)));
      list.after(rest);
      list = rest;
    }
    last = hasBox;
  }
}

/**
 * Lists whose items start with boxes are check lists again. `inList`: they go into another list, which must not
 * be parted with them; there, all their items have boxes.
 */
export function checkboxSpansToTodoLists(root: ParentNode, inList: boolean): void {
  if (!inList) for (const list of root.querySelectorAll('ul')) partItemsWithoutBox(list);
  for (const list of root.querySelectorAll('ul')) {
    const items = Array.from(list.children).filter(child => child.localName === 'li');
    const boxes = items.map(leadingBox);
    if (!boxes.some(Boolean)) continue;
    list.setAttribute('data-todo', 'true');
    items.forEach((item, i) => {
      item.setAttribute('data-checked', String(boxes[i]?.textContent === '[x]'));
      boxes[i]?.remove();
    });
  }
}
