import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { type KeptRange, keepNode } from './keptRanges';

/** The block that the host was told of last. While its menu is open, others may write above. */
let told: { pos: number; place: KeptRange } | undefined;

/** Answers the position, for the notification. */
export function tellBlock<Pos extends number | undefined>(view: EditorView, pos: Pos): Pos {
  told?.place.drop();
  told = pos === undefined ? undefined : { pos, place: keepNode(view, pos) };
  return pos;
}

/** The block that the host means by a position, where it stands now; nothing once it is gone. */
export function toldBlock(doc: Node, pos: unknown): { node: Node; pos: number } | null {
  const place = told?.pos === pos ? told?.place : undefined;
  const now = place ? place.from : pos;
  if (place?.isGone || typeof now !== 'number' || now < 0 || now >= doc.content.size) return null;
  const node = doc.resolve(now).nodeAfter;
  return node && !node.isText ? { node, pos: now } : null;
}
