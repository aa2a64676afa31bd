/*
 * Carries out what a callout's menus offer: select, copy, delete and recolour. Each action first
 * asks calloutAt for the block's present position and, if no callout is there, leaves the document
 * as it is.
 */
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper, EventAction } from '../../base/analytics/analyticsTracker';
import type { CalloutColor } from './calloutColors';

/** The block's menus say where it stands when something is chosen. */
export interface CalloutPlace {
  view: EditorView;
  getPos: () => number | undefined;
}

export function calloutAt({ view, getPos }: CalloutPlace) {
  const pos = getPos();
  // Compared with undefined, since 0 is a valid position: that of a callout that begins the note.
  const node = pos === undefined ? null : view.state.doc.nodeAt(pos);
  return pos !== undefined && node?.type.name === 'callout' ? { pos, node } : null;
}

export function selectCallout(place: CalloutPlace): boolean {
  const found = calloutAt(place);
  if (!found) return false;
  const { tr, doc } = place.view.state;
  place.view.dispatch(tr.setSelection(NodeSelection.create(doc, found.pos)));
  return true;
}

export function copyCallout(place: CalloutPlace, copy: () => void): void {
  // copy gets no arguments, so the block must be selected before it runs.
  if (selectCallout(place)) copy();
  analyticsHelper('copy_block', EventAction.RightClick);
}

export function deleteCallout(place: CalloutPlace): void {
  const found = calloutAt(place);
  // nodeSize counts the block's own two boundaries. A callout at 5 around one paragraph "ab" has
  // size 6, so 5 to 11 goes.
  if (found) place.view.dispatch(place.view.state.tr.delete(found.pos, found.pos + found.node.nodeSize));
  analyticsHelper('delete_block', EventAction.RightClick);
}

export function colorCallout(place: CalloutPlace, { id, label }: Omit<CalloutColor, 'color'>): void {
  const found = calloutAt(place);
  if (!found) return;
  const { tr } = place.view.state;
  // Changes the one attribute; the content and the positions in it stay.
  place.view.dispatch(tr.setNodeAttribute(found.pos, 'bgColorId', id));
  analyticsHelper(label, 'callout_toolbar', 'brimleaf');
}
