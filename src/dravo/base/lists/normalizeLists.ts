import { changeTagName, flattenElement, unflattenElement } from '../dom/changeNodes';
import { isBlockNode, isCodeBlock, isDiv, isLi, isList, isWhitespaceNode } from '../dom/nodeKinds';
import { replaceBrsByParagraphs } from '../dom/replaceBrsByParagraphs';

/** The last one first: what a change moves has been visited. */
const queryReverse = (root: ParentNode, selector: string): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>(selector)].reverse();

const isInvisible = ({ style }: HTMLElement) =>
  style.listStyleType === 'none' && ['none', 'initial'].includes(style.listStyleImage);

/** What it holds beside blocks stands in no line with the text around the list. */
function dissolve(list: HTMLElement): void {
  unflattenElement(list);
  flattenElement(list);
}

/** Lists that only lay paragraphs out become those paragraphs. */
function flattenInvisibleLists(root: ParentNode): void {
  for (const list of queryReverse(root, 'ul, ol')) {
    if (!isInvisible(list) || list.parentElement?.closest('ul, ol')) continue;
    for (const child of [...list.children]) if (isLi(child)) changeTagName(child, 'div');
    dissolve(list);
  }
}

function flattenInvalidLists(root: ParentNode): void {
  for (const list of queryReverse(root, 'ul, ol'))
    if (list.firstChild && !list.querySelector('li')) dissolve(list);
}

/** A nested list follows its item; tables and code blocks stand beside items too. */
function moveBlocksOfLis(root: ParentNode): void {
  for (const block of queryReverse(
    root,
    'ul, ol, table, [data-vq-codeblock], [style*="-vq-codeblock"], .vq-code',
  )) {
    const item = block.parentElement;
    if (!item || !isLi(item)) continue;
    const moved: Element[] = [];
    /** Takes the text that follows a block. */
    let tail: HTMLElement | null = null;
    const children = [...item.childNodes];
    for (const child of children.slice(children.indexOf(block))) {
      if (isBlockNode(child) && (child.matches('ul, ol, table, li') || isCodeBlock(child))) {
        moved.push(child);
        tail = null;
      } else if (!tail && isWhitespaceNode(child)) child.remove();
      else {
        if (!tail || isDiv(child)) {
          tail = document.createElement('li');
          moved.push(tail);
        }
        tail.append(child);
      }
    }
    item.after(...moved);
    if (!item.firstChild) item.remove();
  }
}

/** The newer editor takes a list with a check box for a checklist, and gives one to each of its items. */
const isChecklist = (list: Element) =>
  list.querySelector(':scope > li vq-todo, :scope > li .vq-todo') !== null;

/** Markers, indentation and colours of one list would be lost in another. */
const looksLike = (list: Element, other: Element) =>
  ['type', 'style', 'dir'].every(name => list.getAttribute(name) === other.getAttribute(name));

/** Whether two lists that stand side by side can be one. */
export const canBeOne = (list: Element, next: Element): boolean =>
  list.localName === next.localName && looksLike(list, next) && isChecklist(list) === isChecklist(next);

export function mergeSiblingUls(root: ParentNode): void {
  // The outermost first: lists within them come to stand side by side then.
  for (const list of root.querySelectorAll('ul')) {
    const before = list.previousSibling;
    if (!isList(before) || !canBeOne(before, list)) continue;
    before.append(...list.childNodes);
    list.remove();
  }
}

function ensureValidLiWrapInUl(root: ParentNode): void {
  for (const item of queryReverse(root, 'li')) {
    const parent = item.parentNode;
    if (isList(parent)) continue;
    const list = document.createElement('ul');
    const items = parent ? [...parent.childNodes] : [item];
    item.before(list);
    list.append(...items);
  }
}

/** Brings foreign lists into the editor's form: items with paragraphs, nested lists after their item. */
export function normalizeLists(root: ParentNode): void {
  flattenInvisibleLists(root);
  flattenInvalidLists(root);
  moveBlocksOfLis(root);
  mergeSiblingUls(root);
  ensureValidLiWrapInUl(root);
}

/** Each line of the item becomes a paragraph. */
export function normalizeListItem(item: HTMLElement): void {
  if (!item.firstChild) return;
  replaceBrsByParagraphs(item.querySelectorAll('br'));
  unflattenElement(item);
}
