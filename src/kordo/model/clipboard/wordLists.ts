import { fragmentToHtml, htmlToFragment, replaceElementTag } from '../../base/utils/domUtils';
import { getStyleProperty } from '../../base/vqml/styleUtils';

type ListTag = 'ul' | 'ol';

interface OpenList {
  element: HTMLElement;
  level: number | null;
  /** Which of the source's numberings it follows. */
  id?: string;
}

interface Item {
  level: number;
  tag: ListTag;
  id?: string;
  start?: number;
}

const styleOf = (element: Element) => element.getAttribute('style');

/** Finds, or begins, the list for an item, given the lists around the place. */
function listFor(element: Element, stack: OpenList[], { level, tag, id, start }: Item): HTMLElement {
  const open = (place: (list: HTMLElement) => void) => {
    const list = element.ownerDocument.createElement(tag);
    if (tag === 'ol' && start && start > 1) list.setAttribute('start', String(start));
    place(list);
    stack.push({ element: list, level, id });
    return list;
  };
  for (let top = stack.pop(); top; top = stack.pop()) {
    const { element: list } = top;
    if (top.level === level) {
      const same = list.localName === tag && (tag === 'ul' || !id || top.id === id);
      if (!same) return open(next => list.after(next));
      stack.push(top);
      return list;
    }
    if (top.level === null || top.level < level) {
      stack.push(top);
      return open(next => list.appendChild(next));
    }
  }
  return open(next => element.before(next));
}

/** Lists end where something else stands after them. */
function endLists(element: Element, stack: OpenList[]): void {
  const before = element.previousElementSibling;
  if (!stack.some(({ element: list }) => list === before)) stack.length = 0;
}

/** Ordinary paragraphs after a list are no part of its last item, unless they are set in as far. */
function continuesItem(element: HTMLElement): boolean {
  return !/^Mso(?!List)/.test(element.className) || Number.parseFloat(element.style.marginLeft) > 0;
}

/** Moves a paragraph into its list: as an item, or as more of the item before it. */
function placeInList(element: HTMLElement, stack: OpenList[], item: Item | null, makeItem = false): void {
  endLists(element, stack);
  if (!item && !continuesItem(element)) return;
  const target = item ? listFor(element, stack, item) : stack[stack.length - 1]?.element;
  for (const holder of element.querySelectorAll('o\\:p')) holder.remove();
  const style = styleOf(element);
  element.removeAttribute('style');
  if (!target || style === null) return;
  element.remove();
  if (makeItem || getStyleProperty(style, 'mso-list')) {
    const entry = element.ownerDocument.createElement('li');
    const block = element.ownerDocument.createElement('div');
    block.append(...element.childNodes);
    entry.append(block);
    target.append(entry);
  } else (target.lastElementChild ?? target).append(element);
}

/** The bullet "o" is a letter of a typewriter font; a numbered item's letter has a mark after it. */
const isNumber = (marker: string) => /\d+|[a-z]+/.test(marker) && marker.trim() !== 'o';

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

/** List paragraphs whose level is told by their indentation. */
function indentedItems(fragment: DocumentFragment, stack: OpenList[]): boolean {
  let changed = false;
  for (const block of fragment.querySelectorAll<HTMLElement>('div[style*="mso-line-break-override"]')) {
    const marker = block.querySelector('span[style*="mso-special-format"]');
    if (!marker) continue;
    changed = true;
    const style = styleOf(block);
    const inches = (name: string) => Number.parseFloat(getStyleProperty(style, name) ?? '');
    const level = 1 + (inches('margin-left') + inches('text-indent')) / 0.5;
    const format = getStyleProperty(styleOf(marker), 'mso-special-format')?.toLowerCase();
    const parent = marker.parentElement!;
    const alone = parent.childNodes.length === 1;
    (alone ? parent : marker).remove();
    placeInList(
      block,
      stack,
      { level: Number.isNaN(level) ? 1 : level, tag: format === 'bullet' ? 'ul' : 'ol' },
      alone,
    );
  }
  return changed;
}

/** List paragraphs that name their list and level. */
function styledItems(fragment: DocumentFragment, stack: OpenList[]): boolean {
  const blocks = Array.from(fragment.querySelectorAll<HTMLElement>('div[style*="mso"], p[style*="mso"]'));
  for (const block of blocks) {
    const list = getStyleProperty(styleOf(block), 'mso-list')?.toLowerCase() ?? '';
    const level = /level(\d+)/.exec(list)?.[1];
    if (!level) {
      placeInList(block, stack, null);
      continue;
    }
    const item: Item = { level: Number(level), tag: 'ul', id: list.replace(/level\d+/, '') };
    const marker = block.querySelector('span[style*="mso-list:"]');
    if (marker && /ignore/i.test(getStyleProperty(styleOf(marker), 'mso-list') ?? '')) {
      const text = marker.textContent!;
      if (isNumber(text)) item.tag = 'ol';
      item.start = Number.parseInt(text, 10);
      const parent = marker.parentElement!;
      (parent.nodeName === 'SPAN' && parent.childNodes.length === 1 ? parent : marker).remove();
    }
    placeInList(block, stack, item);
  }
  return blocks.length > 0;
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
  if (!/mso|<o:p/i.test(html)) return html;
  const fragment = htmlToFragment(html);
  const stack: OpenList[] = [];
  const changes = [
    numberedHeadings(fragment),
    emptyParagraphs(fragment),
    indentedItems(fragment, stack),
    styledItems(fragment, stack),
  ];
  return changes.includes(true) ? fragmentToHtml(fragment) : html;
}
