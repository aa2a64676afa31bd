import type { Node } from 'prosemirror-model';
import { type Doc, type Map as SharedMap, XmlElement, type XmlFragment, XmlText } from 'yjs';
import { fillerCells } from '../../base/tables/fillerCells';
import type { SharedType } from '../moves/letters';

export type SharedChild = XmlElement | XmlText;
export type SharedParent = XmlElement | XmlFragment;

/** The origin of writes that aren't this user's to undo. */
export const notToHistory = 'notToHistory';

/** What stands in the editor's document for a shared element, or for a shared text. */
export class Mapping extends Map<SharedType, Node | readonly Node[]> {
  /**
   * Children that the editor's schema can't take. They don't show, but belong to others: whoever writes
   * here works around them.
   */
  readonly leftOut = new Set<SharedType>();

  readonly fillers = fillerCells;
  private readonly elements = new WeakMap<Node, SharedType>();

  override set(type: SharedType, shown: Group): this {
    if (!isGroupOfText(shown)) this.elements.set(shown, type);
    return super.set(type, shown);
  }

  nodeOf(type: SharedType): Node | undefined {
    const shown = this.get(type);
    return shown && !isGroupOfText(shown) ? shown : undefined;
  }

  /** The element that a node stands for, or stood for last. */
  elementOf(node: Node): SharedType | undefined {
    return this.elements.get(node);
  }

  shownChildren(parent: SharedParent): SharedChild[] {
    const all = parent.toArray() as SharedChild[];
    return this.leftOut.size ? all.filter(child => !this.leftOut.has(child)) : all;
  }

  override clear(): void {
    super.clear();
    this.leftOut?.clear();
  }
}

/** A node's children, with each run of text nodes as one list: what the shared children stand for. */
export type Group = Node | readonly Node[];

export function groupChildren({ content }: Node): Group[] {
  const groups: Group[] = [];
  let texts: Node[] | undefined;
  for (const child of content.content) {
    if (!child.isText) {
      texts = undefined;
      groups.push(child);
    } else if (texts) texts.push(child);
    else {
      texts = [child];
      groups.push(texts);
    }
  }
  return groups;
}

export const isGroupOfText = (group: Group): group is readonly Node[] => Array.isArray(group);

export const isSharedChild = (value: unknown): value is SharedChild =>
  value instanceof XmlElement || value instanceof XmlText;

/** The shared fragment that holds a note. */
export const noteFragment = (doc: Doc): XmlFragment => doc.getXmlFragment('prosemirror');

/** What a note holds unseen, beside its text. */
export const hiddenElementsOf = (doc: Doc): SharedMap<unknown> => doc.getMap('hidden');

/** The size of what stands for a shared child in the editor's document. */
export function sizeOf(child: SharedType, mapping: Mapping): number {
  if (mapping.leftOut.has(child)) return 0;
  if (child instanceof XmlText) return child.length;
  const node = mapping.get(child);
  return node && !isGroupOfText(node) ? node.nodeSize : 0;
}
