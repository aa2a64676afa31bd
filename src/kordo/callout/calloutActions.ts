import { EventAction } from '../../common/analytics/vocabulary';
import { analyticsHelper } from '../base/analytics/analyticsTracker';
import { type BlockPlace, blockAt, copyBlock, deleteBlock } from '../base/views/blockActions';
import type { CalloutColor } from './calloutColors';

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
  if (!found || !place.view.editable) return;
  const { tr } = place.view.state;
  place.view.dispatch(tr.setNodeAttribute(found.pos, 'bgColorId', id));
  analyticsHelper(label, 'callout_toolbar', 'brimleaf');
}
