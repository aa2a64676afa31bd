/**
 * Lists are siblings of the items before them, not their content: a list inside an item moves behind
 * it, and what followed the list there becomes items after it.
 */
export function repairNestedLists(list: Element): void {
  const nested = Array.from(list.querySelectorAll('li > ul, li > ol')).reverse();
  for (const inner of nested) {
    const item = inner.parentElement!;
    let last: globalThis.Node = item;
    for (let node: ChildNode | null = inner as ChildNode; node; ) {
      const next: ChildNode | null = node.nextSibling;
      const moved = node.nodeName === 'DIV' ? asListItem(node as HTMLElement) : node;
      last.parentNode!.insertBefore(moved, last.nextSibling);
      last = moved;
      node = next;
    }
    if (!item.firstChild) item.remove();
  }
}

function asListItem(div: HTMLElement): HTMLElement {
  const item = div.ownerDocument.createElement('li');
  for (const { name, value } of Array.from(div.attributes)) item.setAttribute(name, value);
  item.append(...Array.from(div.childNodes));
  div.remove();
  return item;
}
