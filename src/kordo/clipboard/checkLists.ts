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
  const { ownerDocument } = root;
  for (const list of root.querySelectorAll('ul[style*="--vq-todo:"], ul[data-todo]')) {
    for (const item of list.children) {
      if (item.localName !== 'li') continue;
      const checked =
        getStyleProperty(item.getAttribute('style'), '--vq-checked') ?? item.getAttribute('data-checked');
      updateStyle(item, style => removeStyleProperty(style, '--vq-checked'));
      item.removeAttribute('data-checked');
      const block = item.firstElementChild ?? item.appendChild(ownerDocument.createElement('div'));
      const first = block.firstChild;
      if (first instanceof Element && first.matches(`vq-todo, ${box}`)) continue;
      const mark = ownerDocument.createElement('span');
      mark.setAttribute('data-vq-todo', 'true');
      mark.setAttribute('style', '--vq-todo: true;');
      mark.textContent = checked === 'true' ? '[x]' : '[]';
      block.prepend(mark);
    }
    updateStyle(list, style => removeStyleProperty(style, '--vq-todo'));
    list.removeAttribute('data-todo');
  }
}

/** Lists whose items start with boxes are check lists again. */
export function checkboxSpansToTodoLists(root: ParentNode): void {
  for (const list of root.querySelectorAll('ul')) {
    const items = Array.from(list.children).filter(child => child.localName === 'li');
    const boxes = items.map(leadingBox);
    if (!items.length || boxes.includes(null)) continue;
    list.setAttribute('data-todo', 'true');
    items.forEach((item, i) => {
      item.setAttribute('data-checked', String(boxes[i]!.textContent === '[x]'));
      boxes[i]!.remove();
    });
  }
}
