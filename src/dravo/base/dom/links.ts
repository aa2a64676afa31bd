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

/** What a text has of the formatting around it, also on a dark page. Colour and line are the link's own. */
const textStyles = /^(?:font-|vertical-align$)|background-color$/;

/** Leaves the link's text with its formatting, which a note has on the link itself. */
export function dissolveLink(link: HTMLElement): void {
  const text = document.createElement('span');
  for (const name of link.style)
    if (textStyles.test(name)) text.style.setProperty(name, link.style.getPropertyValue(name));
  if (text.style.length) {
    text.append(...link.childNodes);
    link.append(text);
  }
  flattenElement(link);
}
