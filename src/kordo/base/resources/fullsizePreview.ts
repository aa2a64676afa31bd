import type { ResolvedPos } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../config/platform';
import { HostNotifier } from '../host/hostNotifier';
import { getLogger } from '../log/logging';

const log = getLogger('fullsize');
const sender = 'preview';

/** The view's `fullsize` property: who fills, or has asked to fill, the whole window. */
interface FullsizeState {
  sender?: string;
  senderData?: any;
  enabled?: boolean;
  /** The host has been asked and answers with the command `fullsize`. */
  pending?: boolean;
  scrollY?: number;
  currentEditable?: boolean;
}

const stateOf = (view: EditorView): FullsizeState => (view.someProp('fullsize') as FullsizeState) ?? {};

const update = (view: EditorView, change: FullsizeState) =>
  view.setProps({ fullsize: { ...stateOf(view), ...change } });

const imageAt = (place: ResolvedPos | NodeSelection) =>
  place instanceof NodeSelection ? place.node : place.nodeAfter;

/** Asks the host to show the note's images, beginning with this one, in the whole window. */
export function requestFullsizeOpen(view: EditorView, place: ResolvedPos | NodeSelection): true {
  const isMac = platform.getIsMac();
  const { enabled, pending } = stateOf(view);
  if (!isMac && (enabled || pending)) {
    log.warn(
      enabled
        ? 'Fullsize mode is already opened. Blocking request.'
        : 'Another fullsize request is already pending. Blocking request.',
    );
    return true;
  }
  update(view, {
    enabled: false,
    pending: true,
    scrollY: window.scrollY,
    sender,
    senderData: place,
    currentEditable: view.editable,
  });
  const node = isMac ? imageAt(place) : null;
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
  const { enabled, pending } = stateOf(view);
  if (!isMac && (!enabled || pending)) {
    log.warn(
      enabled
        ? 'Another fullsize request is already pending. Blocking request.'
        : 'Fullsize mode is not enabled. Blocking request.',
    );
    return;
  }
  // The sender stays until the host has answered: by it the answer finds who closes.
  update(view, { pending: true });
  if (!isMac) HostNotifier.send('fullsize', { action: 'close', sender });
}
