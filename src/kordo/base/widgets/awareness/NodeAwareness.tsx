/*
 * Turns a block's decorations into one AwarenessCursor for each record of the node kind, with the
 * overlay left out.
 */
import type { Decoration } from 'prosemirror-view';
import { AwarenessInfoType, collectDecorationAwareness } from '../../document/decorationAwareness';
import { AwarenessCursor } from './AwarenessCursor';

const isNode = ({ localAwarenessInfo }: { localAwarenessInfo?: { type: unknown } }) =>
  localAwarenessInfo?.type === AwarenessInfoType.NODE;

/** One frame for each collaborator who has selected the block. */
export function NodeAwareness({ decorations }: { decorations?: readonly Decoration[] }) {
  // The key falls back from device to user to index, so one user on two devices gets two distinct
  // frames.
  return collectDecorationAwareness(decorations, isNode).map(({ user }, index) => (
    <AwarenessCursor key={user?.userDeviceID ?? user?.id ?? index} user={user} showOverlay={false} />
  ));
}
