import type { ResolvedPos } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { platform } from '../config/platform';
import { keepNode } from '../document/keptRanges';
import { noteLives } from '../editor/noteLives';
import { HostNotifier } from '../host/hostNotifier';
import { spareBlock } from '../views/blockActions';
import { fullsizeState, updateFullsize } from './fullsizeHandlers';

const log = getLogger('fullsize');
const sender = 'preview';

const imageAt = (place: ResolvedPos | NodeSelection) =>
  place instanceof NodeSelection ? place.node : place.nodeAfter;

/** Asks the host to show the note's images, beginning with this one, in the whole window. */
export function requestFullsizeOpen(view: EditorView, place: ResolvedPos | NodeSelection): true {
  const isMac = platform.getIsMac();
  const { enabled, pending } = fullsizeState(view);
  if (!isMac && (enabled || pending)) {
    log.warn(
      enabled
        ? 'Fullsize mode is already opened. Blocking request.'
        : 'Another fullsize request is already pending. Blocking request.',
    );
    return true;
  }
  const node = isMac ? imageAt(place) : null;
  const pos = place instanceof NodeSelection ? place.from : place.pos;
  updateFullsize(view, {
    enabled: false,
    pending: true,
    scrollY: window.scrollY,
    sender,
    // Others may write above the picture before the host answers.
    senderData: node ? place : keepNode(view, pos),
  });
  // The host may answer late, or never.
  noteLives.current.onEnd(() => view.setProps({ fullsize: {} }));
  spareBlock(view);
  if (!node) HostNotifier.send('fullsize', { action: 'open', sender });
  else {
    const { hash, url, filename } = node.attrs;
    const type = node.type.name === 'image' ? 'image' : 'attachment';
    HostNotifier.send('attachmentPreview', {
      hash: hash ?? '',
      url: url ?? '',
      name: filename ?? '',
      type,
    });
  }
  return true;
}

export function requestFullsizeClose(view: EditorView): void {
  const isMac = platform.getIsMac();
  const { enabled, pending } = fullsizeState(view);
  if (!isMac && (!enabled || pending)) {
    log.warn(
      enabled
        ? 'Another fullsize request is already pending. Blocking request.'
        : 'Fullsize mode is not enabled. Blocking request.',
    );
    return;
  }
  // The sender stays until the host has answered: by it the answer finds who closes.
  updateFullsize(view, { pending: true });
  if (!isMac) HostNotifier.send('fullsize', { action: 'close', sender });
}
