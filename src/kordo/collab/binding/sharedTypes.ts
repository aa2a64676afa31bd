import type { Node } from 'prosemirror-model';
import { type AbstractType, type Doc, XmlElement, type XmlFragment, XmlText } from 'yjs';

export type SharedChild = XmlElement | XmlText;
export type SharedParent = XmlElement | XmlFragment;

/** What stands in the editor's document for a shared element, or for a shared text. */
export class Mapping extends Map<AbstractType<any>, Node | readonly Node[]> {
  /**
   * Children that the editor's schema can't take. They don't show, but belong to others: whoever writes
   * here works around them.
   */
  readonly leftOut = new Set<AbstractType<any>>();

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

/** The size of what stands for a shared child in the editor's document. */
export function sizeOf(child: AbstractType<any>, mapping: Mapping): number {
  if (mapping.leftOut.has(child)) return 0;
  if (child instanceof XmlText) return child.length;
  const node = mapping.get(child);
  return node && !isGroupOfText(node) ? node.nodeSize : 0;
}
