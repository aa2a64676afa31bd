import type { Schema } from 'prosemirror-model';
import {
  ContentFormat,
  ContentString,
  ContentType,
  type Doc,
  getState,
  Item,
  isDeleted,
  mergeDeleteSets,
  type Transaction,
  XmlElement,
  XmlText,
} from 'yjs';
import { isAlive, itemOf, type LetterId, letterId, sharedId } from '../../../common/collab/letterIds';

export { isAlive, itemOf, type LetterId, letterId, sharedId };

export type Formats = Record<string, unknown>;

/** The least that a note's content consists of: one code unit of a text, or an element without content. */
export interface Letter {
  id: LetterId;
  /** Empty for an element. */
  text: string;
  formats: Formats;
  element?: XmlElement;
}

/** Which items count. Deleted ones stay in the document, so its past can be read like its present. */
export type Counts = (item: Item) => boolean;

export const isLive: Counts = item => !item.deleted;

/** What a transaction has deleted so far. */
export function deletedIn({ deleteSet }: Transaction): Counts {
  const sorted = mergeDeleteSets([deleteSet]);
  return item => item.deleted && isDeleted(sorted, item.id);
}

export const addedIn =
  ({ beforeState }: Transaction): Counts =>
  ({ id }) =>
    id.clock >= (beforeState.get(id.client) ?? 0);

/** What this page has written in a transaction. */
export function writtenIn({ doc, beforeState }: Transaction): Item[] {
  const start = beforeState.get(doc.clientID) ?? 0;
  if (getState(doc.store, doc.clientID) <= start) return [];
  const own = doc.store.clients.get(doc.clientID)!;
  let first = own.length;
  while (first > 0 && own[first - 1].id.clock >= start) first--;
  return own.slice(first).filter(struct => struct instanceof Item);
}

/** What a transaction has found. */
export function stoodBefore(transaction: Transaction): Counts {
  const [isNew, hasDied] = [addedIn(transaction), deletedIn(transaction)];
  return item => !isNew(item) && (isLive(item) || hasDied(item));
}

export type SharedType = ContentType['type'];

export const typeIn = ({ content }: Item): SharedType | undefined =>
  content instanceof ContentType ? content.type : undefined;

export const parentOf = (type: SharedType): SharedType | undefined =>
  type._item?.parent as SharedType | undefined;

export const idOf = (type: SharedType): LetterId => letterId(type._item!.id);

export const isGone = (type: SharedType): boolean => Boolean(type._item?.deleted);

export function* itemsOf(type: SharedType): Generator<Item> {
  for (let item = type._start; item; item = item.right) yield item;
}

export const asLetter = (element: XmlElement): Letter => ({
  id: idOf(element),
  text: '',
  formats: {},
  element,
});

/** The formats of what stands behind a format's begin or end. */
export function formatsBehind(formats: Formats, { key, value }: { key: string; value: unknown }): Formats {
  const { [key]: _, ...others } = formats;
  return value === null ? others : { ...others, [key]: value };
}

export function lettersOfText(text: XmlText, counts: Counts, hasFormat = counts): Letter[] {
  const letters: Letter[] = [];
  let formats: Formats = {};
  for (const item of itemsOf(text)) {
    const { content } = item;
    if (content instanceof ContentFormat && hasFormat(item)) formats = formatsBehind(formats, content);
    else if (content instanceof ContentString && counts(item)) {
      const first = letterId(item.id);
      for (let i = 0; i < item.length; i++) letters.push({ id: first + i, text: content.str[i], formats });
    }
  }
  return letters;
}

/** Reads shared elements as the editor's schema means them. */
export class Lines {
  constructor(readonly schema: Schema) {}

  nodeTypeOf(type: SharedType | undefined) {
    return type instanceof XmlElement ? this.schema.nodes[type.nodeName] : undefined;
  }

  /** A paragraph, heading or code block. */
  holdsText(type: SharedType | undefined): boolean {
    return Boolean(this.nodeTypeOf(type)?.inlineContent);
  }

  /** What the schema lacks is never looked into. */
  isLeaf(type: SharedType | undefined): boolean {
    return type instanceof XmlElement && (this.nodeTypeOf(type)?.isLeaf ?? true);
  }

  isLetter(item: Item): boolean {
    return item.content instanceof ContentString || this.isLeaf(typeIn(item));
  }

  /** The line in which an item stands. A block without content is a line of one letter. */
  around(item: Item): XmlElement | undefined {
    let line: XmlElement | undefined;
    let type: SharedType | undefined = typeIn(item) ?? (item.parent as SharedType);
    for (; type; type = parentOf(type))
      if (this.holdsText(type) || this.isLeaf(type)) line = type as XmlElement;
    return line;
  }

  /** The table cell that an element is, or stands in. */
  cellAround(type: SharedType | undefined): SharedType | undefined {
    let cell = type;
    while (cell && this.nodeTypeOf(cell)?.spec.tableRole !== 'cell') cell = parentOf(cell);
    return cell;
  }

  /** The lines of an element, in the order in which they are read. */
  within(type: SharedType | undefined, counts: Counts): XmlElement[] {
    if (!(type instanceof XmlElement) || !counts(type._item!)) return [];
    if (this.holdsText(type) || this.isLeaf(type)) return [type];
    return [...itemsOf(type)].flatMap(item => this.within(typeIn(item), counts));
  }

  letters(line: XmlElement, counts: Counts, hasFormat = counts): Letter[] {
    if (this.isLeaf(line)) return counts(line._item!) ? [asLetter(line)] : [];
    return [...itemsOf(line)].flatMap(item => {
      const child = typeIn(item);
      if (child instanceof XmlText) return lettersOfText(child, counts, hasFormat);
      return child instanceof XmlElement && counts(item) ? [asLetter(child)] : [];
    });
  }

  isBlank(type: SharedType): boolean {
    if (type instanceof XmlText) return !type.length;
    if (this.isLeaf(type)) return false;
    return [...itemsOf(type)].every(item => {
      const child = typeIn(item);
      return item.deleted || (child !== undefined && this.isBlank(child));
    });
  }
}

/** The attributes of an element, which may be deleted, as far as they count. */
export function attributesOf(type: SharedType, counts: Counts): Record<string, unknown> {
  const counted = [...type._map].filter(([, item]) => counts(item) && !typeIn(item));
  return Object.fromEntries(counted.map(([name, { content }]) => [name, content.getContent().at(-1)]));
}

/** Letters as runs of text with the same formats. */
export function runsOf(letters: readonly Letter[]): { insert: string; attributes: Formats }[] {
  const runs: { insert: string; attributes: Formats }[] = [];
  letters.forEach(({ text, formats }, i) => {
    if (letters[i - 1]?.formats === formats) runs[runs.length - 1].insert += text;
    else runs.push({ insert: text, attributes: { ...formats } });
  });
  return runs;
}

export function emptyCopy(element: XmlElement, counts: Counts): XmlElement {
  const copy = new XmlElement(element.nodeName);
  for (const [name, value] of Object.entries(attributesOf(element, counts)))
    copy.setAttribute(name, value as string);
  return copy;
}

export function deepCopy(element: XmlElement, counts: Counts): XmlElement {
  const copy = emptyCopy(element, counts);
  const children = [...itemsOf(element)].filter(counts).flatMap((item): (XmlElement | XmlText)[] => {
    const child = typeIn(item);
    if (child instanceof XmlElement) return [deepCopy(child, counts)];
    if (!(child instanceof XmlText)) return [];
    const text = new XmlText();
    text.applyDelta(runsOf(lettersOfText(child, counts)));
    return [text];
  });
  copy.insert(0, children);
  return copy;
}

/** How many children or code units stand before an item, which may be deleted. */
export function indexOf(item: Item): number {
  let index = 0;
  for (let left = item.left; left; left = left.left)
    if (!left.deleted && left.countable) index += left.length;
  return index;
}

/** What an undo of this page has put in a deleted letter's place. */
export function restoredAs(doc: Doc, start: LetterId): LetterId {
  let id = start;
  for (let item = itemOf(doc, id); item?.redone; item = itemOf(doc, id))
    id = letterId(item.redone) + id - letterId(item.id);
  return id;
}

export function eraseLetters(transaction: Transaction, ids: Iterable<LetterId>): void {
  const doomed = new Set(ids);
  const texts = new Set<XmlText>();
  for (const id of doomed) {
    const item = itemOf(transaction.doc, id);
    if (!item || item.deleted) continue;
    if (item.parent instanceof XmlText) texts.add(item.parent);
    else item.delete(transaction);
  }
  for (const text of texts) {
    const ranges: [index: number, length: number][] = [];
    let index = 0;
    for (const item of itemsOf(text)) {
      if (item.deleted || !item.countable) continue;
      const first = letterId(item.id);
      for (let i = 0; i < item.length; i++, index++) {
        if (!doomed.has(first + i)) continue;
        const last = ranges.at(-1);
        if (last && last[0] + last[1] === index) last[1]++;
        else ranges.push([index, 1]);
      }
    }
    for (const range of ranges.reverse()) text.delete(...range);
  }
}

/** A cell keeps its name when its row or its column is moved, or comes back. */
export function cellName(cell: Item): string {
  const name: unknown = typeIn(cell)?._map.get('blockId')?.content.getContent().at(-1);
  return typeof name === 'string' && name ? name : `${cell.id.client}.${cell.id.clock}`;
}

/** Whether a cell stands for one row and one column, or did so until it went. */
export function spansOne(cell: Item): boolean {
  const { colspan = 1, rowspan = 1 } = attributesOf(typeIn(cell)!, cell.deleted ? () => true : isLive);
  return Number(colspan) === 1 && Number(rowspan) === 1;
}
