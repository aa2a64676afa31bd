type ListTag = 'ul' | 'ol';

interface Item {
  level: number;
  tag: ListTag;
  /** Which of the source's numberings it follows. */
  numbering?: string;
  number?: number;
}

interface OpenList extends Item {
  element: HTMLElement;
}

const deepestLevel = 9;

/** Browsers drop the declarations of office programs: they are read from the style's text. */
function declared(element: Element, name: string): string {
  const found = new RegExp(`(?:^|;)\\s*${name}\\s*:([^;]*)`, 'i').exec(element.getAttribute('style') ?? '');
  return found?.[1].trim().toLowerCase() ?? '';
}

/** Other styles have these letters in them by chance: in the name of a font, or in code that is encoded there. */
export const hasOfficeStyle = (element: Element): boolean =>
  /(?:^|;)\s*mso-/i.test(element.getAttribute('style') ?? '');

export const officeLines = (root: ParentNode): HTMLElement[] =>
  Array.from(root.querySelectorAll<HTMLElement>('div[style], p[style]')).filter(hasOfficeStyle);

const romanDigits: { readonly [digit: string]: number } = {
  i: 1,
  v: 5,
  x: 10,
  l: 50,
  c: 100,
  d: 500,
  m: 1000,
};

function numberOfLetters(letters: string): number {
  const isRoman = letters.length > 1 ? /^[ivxlcdm]+$/.test(letters) : 'ivx'.includes(letters);
  // After "z" comes "aa", then "bb".
  if (!isRoman) return (letters.length - 1) * 26 + letters.charCodeAt(0) - 96;
  const values = Array.from(letters, digit => romanDigits[digit]);
  return values.reduce((sum, value, i) => sum + (value < values[i + 1] ? -value : value), 0);
}

/** Letters of these scripts are no bullets, also without a mark after them. */
const countingLetter = /[一二三四五六七八九十甲乙丙丁]|[\p{Script=Hangul}\p{Script=Katakana}]/u;

/** Bullets are letters of symbol fonts, too: a letter that counts has a mark after it. */
function readSign(written: string): Pick<Item, 'tag' | 'number'> {
  // "①", "⑴" and "１．" are numbers. What stands for a bullet comes before all of them.
  const sign = written.replace(/[^\0-\u024f]+/g, wide => wide.normalize('NFKC'));
  const digits = sign.match(/\d+/g)?.pop();
  if (digits) return { tag: 'ol', number: Number(digits) };
  const letters = /([a-z]+)[.)）、]/.exec(sign.toLowerCase())?.[1];
  if (letters) return { tag: 'ol', number: numberOfLetters(letters) };
  return { tag: countingLetter.test(sign) ? 'ol' : 'ul' };
}

function takeSign(sign: Element): string {
  const around = sign.parentElement!;
  (around.localName === 'span' && around.childNodes.length === 1 ? around : sign).remove();
  return sign.textContent ?? '';
}

/** Slides tell an item's level by how far it is set in. */
function takeSlideItem(line: Element): Item | null {
  const sign =
    declared(line, 'mso-line-break-override') && line.querySelector('span[style*="mso-special-format"]');
  if (!sign) return null;
  const inches = (name: string) => Number.parseFloat(declared(line, name));
  const level = 1 + (Math.round((inches('margin-left') + inches('text-indent')) / 0.5) || 0);
  const { number } = readSign(takeSign(sign));
  return declared(sign, 'mso-special-format') === 'bullet'
    ? { level, tag: 'ul' }
    : { level, tag: 'ol', number };
}

/** Documents name an item's list and level. */
function takeDocumentItem(line: Element): Item | null {
  const list = declared(line, 'mso-list');
  const level = /level(\d+)/.exec(list)?.[1];
  if (!level) return null;
  const sign = line.querySelector('span[style*="mso-list:"]');
  const text = sign && declared(sign, 'mso-list').includes('ignore') ? takeSign(sign) : '';
  return { level: Number(level), numbering: list.replace(/level\d+/, ''), ...readSign(text) };
}

/** Bookmarks and the white space that lays markup out stand between items, and end no list. */
function showsNothing(node: Node): boolean {
  if (node.nodeType === Node.COMMENT_NODE) return true;
  if (/[^ \t\r\n\f]/.test(node.textContent ?? '')) return false;
  const shown = 'img, br, hr, table, embed, ul, ol';
  return !(node instanceof Element && (node.matches(shown) || node.querySelector(shown)));
}

/** The lists around the place where the next item goes, the innermost last. */
class OpenLists {
  private lists: OpenList[] = [];

  /** Lists end where something else stands after them. */
  reach(line: Element): void {
    let before = line.previousSibling;
    while (before && showsNothing(before)) before = before.previousSibling;
    if (before !== this.lists[0]?.element) this.lists = [];
  }

  get lastItem(): Element | null {
    return this.lists[this.lists.length - 1]?.element.lastElementChild ?? null;
  }

  placeInList(line: Element, item: Item): void {
    const { lists } = this;
    const { ownerDocument } = line;
    const level = Math.max(1, Math.min(item.level, deepestLevel));
    lists.splice(level);
    const own = lists[level - 1];
    if (own && (own.tag !== item.tag || (item.tag === 'ol' && own.numbering !== item.numbering))) lists.pop();
    // A level that the source skips is a list that holds only another.
    while (lists.length < level) {
      const element = ownerDocument.createElement(item.tag);
      if (lists.length) lists[lists.length - 1].element.append(element);
      else line.before(element);
      lists.push({ ...item, element });
    }
    const list = lists[level - 1].element;
    if (item.tag === 'ol' && (item.number ?? 1) > 1 && !list.querySelector(':scope > li'))
      list.setAttribute('start', String(item.number));
    const entry = list.appendChild(ownerDocument.createElement('li'));
    entry.appendChild(ownerDocument.createElement('div')).append(...line.childNodes);
    line.remove();
  }
}

/** In a browser they write each item as a list of its own, which tells its level: it becomes such a paragraph, too. */
function readOnlineItems(root: ParentNode): void {
  for (const item of root.querySelectorAll<HTMLLIElement>('li[data-listid][data-aria-level]')) {
    const list = item.closest<HTMLOListElement>('ol, ul');
    if (!list) continue;
    const around = list.closest('.ListContainerWrapper') ?? list;
    const { listid, ariaLevel } = item.dataset;
    const line = item.ownerDocument.createElement('div');
    const sign = item.ownerDocument.createElement('span');
    line.setAttribute('style', `mso-list:l${listid} level${ariaLevel}`);
    sign.setAttribute('style', 'mso-list:ignore');
    sign.textContent = list.localName === 'ol' ? `${list.start}.` : '•';
    line.append(sign, ...item.childNodes);
    item.remove();
    around.before(line);
    if (!around.querySelector('li')) around.remove();
  }
}

/**
 * What readers have remarked in the margin stands behind the words meant, as a sign, and at the end. Words that were
 * written right behind such a sign have its class.
 */
function removeRemarks(root: ParentNode): boolean {
  const remarks = root.querySelectorAll(
    '.msocomanchor, [style*="mso-special-character:comment"], [style*="mso-element:comment-list"]',
  );
  for (const remark of remarks) remark.remove();
  return remarks.length > 0;
}

/** An office program holds each line open by an element of its own. A mail program may have put words into it. */
export function dropHolders(line: Element): void {
  for (const holder of line.querySelectorAll('o\\:p'))
    if (!holder.textContent?.trim() && !holder.querySelector('img')) holder.remove();
}

/**
 * Office programs write lists as paragraphs that say how deep they stand, with their sign as text: they become
 * lists again. `continuesItem` tells which other paragraphs right after an item are more of it.
 * Remarks on the text go. Answers whether there was anything to do.
 */
export function rebuildPastedLists(
  root: ParentNode,
  continuesItem: (line: HTMLElement) => boolean = () => false,
): boolean {
  readOnlineItems(root);
  const lists = new OpenLists();
  let found = removeRemarks(root);
  for (const line of officeLines(root)) {
    lists.reach(line);
    const item = takeSlideItem(line) ?? takeDocumentItem(line);
    const continued = !item && continuesItem(line) ? lists.lastItem : null;
    if (!item && !continued) continue;
    found = true;
    dropHolders(line);
    line.removeAttribute('style');
    if (item) lists.placeInList(line, item);
    else continued?.append(line);
  }
  return found;
}
