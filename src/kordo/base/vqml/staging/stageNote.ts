import { inertDocument, parseInert } from '../../../../common/dom/inertDocument';
import { unknownElements } from '../foreignMarkup';
import { activeElements } from '../safeAttributes';
import { normalizeCodeblockDivs } from './codeBlocks';
import { completeHeadInfos } from './headInfos';
import { nodesOf, removeLayoutSpace } from './layoutSpace';
import { openEmptyElements } from './openEmptyElements';
import { convertPreformatted, replacePreElements } from './preformatted';
import { spreadBlockStyles } from './spreadBlockStyles';

/** The note's elements, outside the page, in the shape that the readers expect. */
export function stageNote(markup: string): HTMLElement {
  const container = parseInert(openEmptyElements(markup));
  const unread = container.querySelectorAll(activeElements);
  if (unread.length || /<[!?]/.test(markup)) {
    for (const element of unread) element.remove();
    for (const comment of nodesOf<Comment>(container, NodeFilter.SHOW_COMMENT)) comment.remove();
    container.normalize();
  }
  for (const root of container.querySelectorAll('vq-note')) root.replaceWith(...root.childNodes);
  // Empty by definition: what a missing end tag put inside follows them.
  for (const element of Array.from(container.querySelectorAll('vq-media, vq-todo')).reverse())
    if (element.firstChild) element.after(...element.childNodes);
  if (container.querySelector('pre')) replacePreElements(container);
  normalizeCodeblockDivs(container);
  for (const row of container.querySelectorAll<HTMLElement>('table tr[style*="-vq-compatible"]'))
    if (row.style.getPropertyValue('--vq-compatible').trim() === 'true') row.remove();
  completeHeadInfos(container);
  convertPreformatted(container);
  if (/>[ \t\r\n\f]+</.test(markup)) removeLayoutSpace(container);
  spreadBlockStyles(container);
  setUnknownAside(container);
  return container;
}

/** Elements that the editor has no form for are kept as they came, as blocks between the others. */
function setUnknownAside(container: Element): void {
  for (const element of container.querySelectorAll(unknownElements)) {
    if (element.parentElement?.closest(unknownElements)) continue;
    const aside = inertDocument.createElement('foreign-content');
    aside.setAttribute('vqml', element.outerHTML);
    element.replaceWith(aside);
  }
}
