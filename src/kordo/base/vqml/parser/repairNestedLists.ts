import { isBlock } from '../staging/layoutSpace';

/**
 * Lists are siblings of the items before them, not their content: a list inside an item moves behind
 * it, and what followed the list there becomes items after it.
 */
export function repairNestedLists(list: Element): void {
  const nested = Array.from(list.querySelectorAll('li > ul, li > ol')).reverse();
  for (const inner of nested) {
    const item = inner.parentElement!;
    let last: globalThis.Node = item;
    /** The item of the text that is being moved. */
    let line: Element | null = null;
    for (let node: ChildNode | null = inner as ChildNode; node; ) {
      const next: ChildNode | null = node.nextSibling;
      if (line && !isBlock(node)) line.append(node);
      else {
        line = isText(node) ? list.ownerDocument.createElement('li') : null;
        const moved = /^(?:DIV|P|CENTER|BLOCKQUOTE|PRE)$/.test(node.nodeName)
          ? asListItem(node as HTMLElement)
          : (line ?? node);
        last.parentNode!.insertBefore(moved, last.nextSibling);
        line?.append(node);
        last = moved;
      }
      node = next;
    }
    if (!item.firstChild) item.remove();
  }
}

const isText = (node: ChildNode) => !isBlock(node) && /[^ \t\r\n\f]/.test(node.textContent!);

function asListItem(line: HTMLElement): HTMLElement {
  const item = line.ownerDocument.createElement('li');
  // An element that says something of its text, or makes a block of code of it, stays.
  if (line.attributes.length || line.nodeName !== 'DIV') item.append(line);
  else {
    item.append(...line.childNodes);
    line.remove();
  }
  return item;
}
