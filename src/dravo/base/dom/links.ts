import { flattenElement } from './changeNodes';
import { closest, getNodeLength, index } from './walkNodes';

/** The link that is or holds the node. */
export const linkFor = (node: Node | null | undefined): HTMLElement | null => closest(node, 'a[href]');

/** Whether the range is a caret at the very start or the very end of a link. */
export function atLinkBoundary({ collapsed, startContainer, startOffset }: Range): boolean {
  const link = collapsed && linkFor(startContainer);
  if (!link) return false;
  const reaches = (isEnd: boolean) => {
    let [node, offset] = [startContainer, startOffset];
    while (offset === (isEnd ? getNodeLength(node) : 0)) {
      if (node === link) return true;
      [node, offset] = [node.parentNode!, index(node) + Number(isEnd)];
    }
    return false;
  };
  return reaches(false) || reaches(true);
}

/** Leaves the link's text with its formatting, which a note has on the link itself. Colour and line go with the link. */
export function dissolveLink(link: HTMLElement): void {
  const text = document.createElement('span');
  text.style.cssText = link.style.cssText;
  for (const name of ['color', 'text-decoration']) text.style.removeProperty(name);
  if (text.style.length) {
    text.append(...link.childNodes);
    link.append(text);
  }
  flattenElement(link);
}
