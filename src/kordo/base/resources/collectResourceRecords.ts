/*
 * Lists the resources in a range of the document with their attributes, their place on the page
 * and whether the selection covers their start. Resource nodes come first, on request with their
 * direct siblings; then those that `foreigncontent` nodes keep in an attribute. Both kinds go
 * through `recordOf`, which reads the view's current selection and layout.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { findInRange, isInGroup, type ResolvedRange } from '../document/findNodes';
import type { ResourceRecord } from './ResourceManager';

/** A resource of the note as the host sees it: what it is and where it shows. */
export interface ResourceRectRecord {
  hash: string | null;
  mime: string | null;
  /** In pixels from the scroll origin of the element around the editor. */
  rect: { left: number; top: number; width: number; height: number };
  reference: string | null;
  selected: boolean;
  url: string | null;
  src: string | null;
  width?: string | null;
  filesize?: number;
  filename?: string;
  prevNeighbour?: ResourceRectRecord;
  nextNeighbour?: ResourceRectRecord;
}

const isResource = (node: Node | null | undefined): node is Node => !!node && isInGroup(node, 'resource');

function rectIn(view: EditorView, element: Element | null): ResourceRectRecord['rect'] {
  const { left = 0, top = 0, width = 0, height = 0 } = element?.getBoundingClientRect() ?? {};
  const { scrollLeft = 0, scrollTop = 0 } = view.dom.parentElement ?? {};
  // With the element 12.4 pixels from the window's left and 100 scrolled, left is 112. Without an
  // element, width and height are 0 and only the scroll offset remains.
  return { left: Math.round(left + scrollLeft), top: Math.round(top + scrollTop), width, height };
}

function elementAt(view: EditorView, pos: number): Element | null {
  const dom = view.nodeDOM(pos);
  return dom instanceof Element ? dom : null;
}

/** The resources that a range of the document touches, those inside foreign markup last. */
export function collectResourceRecords(
  view: EditorView,
  range: ResolvedRange,
  withNeighbours = false,
): ResourceRectRecord[] {
  const { selection } = view.state;
  // `selected` looks at the start alone: a selection from 5 to 6 takes in a node at 5, but not one
  // at 6, and a bare caret selects nothing. A file size of 0 is left out, like a missing one.
  const recordOf = (
    pos: number,
    element: Element | null,
    { hash, mime, reference, url, src, filesize, filename }: Partial<ResourceRecord>,
    own: object = {},
  ): ResourceRectRecord => ({
    hash: hash ?? null,
    mime: mime ?? null,
    rect: rectIn(view, element),
    reference: reference ?? null,
    selected: selection.from <= pos && pos < selection.to,
    url: url ?? null,
    src: src ?? null,
    ...own,
    ...(filesize && { filesize }),
    ...(filename && { filename }),
  });
  const ofNode = (pos: number, { attrs }: Node) =>
    recordOf(pos, elementAt(view, pos), attrs, { width: attrs.width ?? null });

  const records = findInRange(range, isResource).map(($pos: ResolvedPos) => {
    const node = $pos.nodeAfter!;
    const record = ofNode($pos.pos, node);
    if (!withNeighbours) return record;
    const before = $pos.nodeBefore;
    // The position lies just before the node, so `index()` is the node's own and one more is the
    // next sibling, null after the last. Neighbours may lie outside the range and get no
    // neighbours themselves.
    const after = $pos.parent.maybeChild($pos.index() + 1);
    if (isResource(before)) record.prevNeighbour = ofNode($pos.pos - before.nodeSize, before);
    if (isResource(after)) record.nextNeighbour = ofNode($pos.pos + node.nodeSize, after);
    return record;
  });
  for (const { pos, nodeAfter } of findInRange(range, node => node.type.name === 'foreigncontent')) {
    const entries: [string, ResourceRecord][] = Object.entries(nodeAfter?.attrs.resources ?? {});
    for (const [hash, resource] of entries) {
      const element = elementAt(view, pos)?.querySelector(`[hash="${CSS.escape(hash)}"]`) ?? null;
      // These have no position of their own: all share that of the node around them, and so its
      // `selected`. The key of the map wins over a hash in the entry.
      records.push(recordOf(pos, element, { ...resource, hash }));
    }
  }
  return records;
}
