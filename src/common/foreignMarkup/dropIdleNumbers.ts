/**
 * Many web editors write each item's number beside it. It would stay when items come or go above, so only one that says
 * something else than its place does is kept. An item that does nothing but hold a list doesn't count.
 */
export function dropIdleNumbers(root: ParentNode): void {
  for (const item of root.querySelectorAll('ul > li[value]')) item.removeAttribute('value');
  for (const list of root.querySelectorAll<HTMLOListElement>('ol:not([reversed])')) {
    let next = list.start;
    for (const item of list.querySelectorAll<HTMLLIElement>(':scope > li')) {
      const first = item.firstElementChild;
      const isHolder = !!first?.matches('ol, ul') && !first.previousSibling?.textContent?.trim();
      if (isHolder || item.value === next) item.removeAttribute('value');
      else if (item.hasAttribute('value')) next = item.value;
      if (!isHolder) next++;
    }
  }
}
