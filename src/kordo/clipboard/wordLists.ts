import { officeLines, rebuildPastedLists } from '../../common/foreignMarkup/rebuildPastedLists';
import { fragmentToHtml, htmlToFragment, replaceElementTag } from '../base/page/domNodes';

/** Ordinary paragraphs after a list are no part of its last item, unless they are set in as far. */
function continuesItem(element: HTMLElement): boolean {
  return !/^Mso(?!List)/.test(element.className) || Number.parseFloat(element.style.marginLeft) > 0;
}

/** What such a paragraph says of its margins and fonts is its program's own layout. */
function dropLayout(fragment: DocumentFragment): boolean {
  const lines = officeLines(fragment);
  for (const line of lines) if (continuesItem(line)) line.removeAttribute('style');
  return lines.length > 0;
}

/** An empty line is a paragraph that holds a placeholder. */
function emptyParagraphs(fragment: DocumentFragment): boolean {
  let changed = false;
  for (const holder of fragment.querySelectorAll('o\\:p')) {
    const paragraph = holder.closest('p, h1, h2, h3, h4, h5, h6');
    if (!paragraph || paragraph.textContent!.trim() || paragraph.querySelector('img')) continue;
    if (!paragraph.textContent && paragraph.firstChild !== holder) continue;
    paragraph.replaceChildren(paragraph.ownerDocument.createElement('br'));
    replaceElementTag(paragraph, 'div');
    changed = true;
  }
  return changed;
}

/** Numbered headings stay headings, with the number as text. */
function numberedHeadings(fragment: DocumentFragment): boolean {
  const markers = fragment.querySelectorAll(
    ['h1', 'h2', 'h3', 'h4', 'h5', 'h6']
      .map(tag => `${tag}[style*="mso-list"] span[style*="mso-list:"]`)
      .join(),
  );
  for (const marker of markers) marker.textContent = `${marker.textContent!.trim()} `;
  return markers.length > 0;
}

/** Word processors write lists as paragraphs with the markers as text. */
export function normalizeWordLists(html: string): string {
  const fragment = htmlToFragment(html);
  const changes = [
    numberedHeadings(fragment),
    emptyParagraphs(fragment),
    rebuildPastedLists(fragment, continuesItem),
    dropLayout(fragment),
  ];
  return changes.includes(true) ? fragmentToHtml(fragment) : html;
}
