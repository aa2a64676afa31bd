/*
 * Sends requests about a file or recording to the host, with its position where the host needs it,
 * and reports some of them to analytics. The display request leaves the node as it is; the two
 * simulations write the node's attributes directly.
 */
import type { Node } from 'prosemirror-model';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { tellBlock } from '../../base/document/toldBlocks';
import { noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';
import { type BlockPlace, setBlockAttrs } from '../../base/views/blockActions';
import type { ResourceBlock } from '../resources/resourceMenuActions';
import { STATE } from '../resources/resourceState';

/**
 * The fields that identify a file, the same in each message here.
 */
const fileInfo = ({ attrs: { filename, hash, mime, url, reference } }: Node) => ({
  filename,
  hash,
  mime,
  url,
  reference,
});

/** The host decides, and answers with the command `attachmentstatuschanged`. */
export function requestAttachmentDisplay(
  { view, node, getPos }: ResourceBlock,
  viewAsAttachment: boolean,
): void {
  // The position goes through tellBlock, not straight from getPos.
  const pos = tellBlock(view, getPos());
  HostNotifier.send('attachmentStatusChanged', { viewAsAttachment, pos, ...fileInfo(node) });
}

export const reportFolding = () => analyticsHelper('fold_unfold_block_toggle', 'rightclick');

export const requestAudioPlay = ({ view, node, getPos }: ResourceBlock) =>
  HostNotifier.send('playAudio', { ...fileInfo(node), pos: tellBlock(view, getPos()) });

export function requestResourcePreview(node: Node): void {
  HostNotifier.send('previewResource', fileInfo(node));
  analyticsHelper('preview_attachement', 'rightclick');
}

/** For developers: the states that a host brings a resource into. */
export const simulateResourceState = (block: BlockPlace, state: string) => setBlockAttrs(block, { state });

export function simulateResourceLoading(block: BlockPlace): void {
  // The index serves as the delay in seconds: 0 is set at once, 0.1 after one second, 0.9 after
  // five. The block then stays in the loading state, as no step ends it.
  [0, 0.1, 0.3, 0.5, 0.75, 0.9].forEach((progress, second) => {
    const step = () => setBlockAttrs(block, { state: STATE.LOADING, progress });
    if (second) noteLives.current.setTimeout(step, second * 1000);
    else step();
  });
}
