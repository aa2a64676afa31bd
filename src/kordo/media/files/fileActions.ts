import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../../base/analytics/analyticsPlugin';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { openResource } from '../../base/resources/openResource';
import { setNodeAttrs } from '../resources/ResourceTitle';
import { STATE } from '../resources/resourceState';

type GetPos = () => number | undefined;

const infoOf = ({ attrs: { filename, hash, mime, url, reference } }: Node) => ({
  filename,
  hash,
  mime,
  url,
  reference,
});

export function openFile(view: EditorView, node: Node): void {
  const { hash, url } = node.attrs;
  if (platform.getIsWin()) HostNotifier.send('menuCmd', { cmd: 'saveas', hash, url });
  else openResource(view, node, 'tap');
  analyticsHelper('download_block', 'rightclick');
}

/** The host decides, and answers with the command `attachmentstatuschanged`. */
export function requestAttachmentDisplay(node: Node, getPos: GetPos, viewAsAttachment: boolean): void {
  HostNotifier.send('attachmentStatusChanged', { viewAsAttachment, pos: getPos(), ...infoOf(node) });
  analyticsHelper('fold_unfold_block_toggle', 'rightclick');
}

export const requestAudioPlay = (node: Node, getPos: GetPos) =>
  HostNotifier.send('playAudio', { ...infoOf(node), pos: getPos() });

export function requestResourcePreview(node: Node): void {
  HostNotifier.send('previewResource', infoOf(node));
  analyticsHelper('preview_attachement', 'rightclick');
}

/** For developers: the states that a host brings a resource into. */
export const simulateResourceState = (view: EditorView, getPos: GetPos, state: string) =>
  setNodeAttrs(view, getPos, { state });

export function simulateResourceLoading(view: EditorView, getPos: GetPos): void {
  [0, 0.1, 0.3, 0.5, 0.75, 0.9].forEach((progress, second) => {
    const step = () => {
      if (!view.isDestroyed) setNodeAttrs(view, getPos, { state: STATE.LOADING, progress });
    };
    if (second) setTimeout(step, second * 1000);
    else step();
  });
}
