/*
 * Carries out what a callout's menus offer and reports it to analytics. keepCallout gives a menu a
 * place bound to one callout, and the other functions take such a place.
 */
import type { EditorView } from 'prosemirror-view';
import { EventAction } from '../../common/analytics/vocabulary';
import { analyticsHelper } from '../base/analytics/analyticsTracker';
import { type KeptRange, keepNode } from '../base/document/keptRanges';
import { type BlockPlace, blockAt, copyBlock, deleteBlock } from '../base/views/blockActions';
import type { CalloutColor } from './calloutColors';

let kept: KeptRange | undefined;

/** The callout that a menu is opened for. Once somebody else has deleted it, its view can show the next one. */
export function keepCallout(view: EditorView, pos: number): BlockPlace {
  // One range is kept at a time, so the former menu's is dropped first.
  kept?.drop();
  const own = keepNode(view, pos);
  kept = own;
  // The closure reads its own range, not kept, which a later menu replaces.
  return { view, getPos: () => (own.isGone ? undefined : own.from) };
}

export function copyCallout(place: BlockPlace, copy: () => void): void {
  copyBlock(place, copy);
  analyticsHelper('copy_block', EventAction.RightClick);
}

export function deleteCallout(place: BlockPlace): void {
  deleteBlock(place);
  analyticsHelper('delete_block', EventAction.RightClick);
}

export function colorCallout(place: BlockPlace, { id, label }: Omit<CalloutColor, 'color'>): void {
  const found = blockAt(place);
  // Nothing is changed or reported when the callout is gone or the note is read-only.
  if (!found || !place.view.editable) return;
  const { tr } = place.view.state;
  place.view.dispatch(tr.setNodeAttribute(found.pos, 'bgColorId', id));
  analyticsHelper(label, 'callout_toolbar', 'brimleaf');
}
