import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { HostNotifier } from '../host/hostNotifier';
import { spareBlock } from '../views/blockActions';

/** Asks the host to open an attachment; `eventType` says what the user did. */
export function openResource(view: EditorView, { attrs }: Node, eventType: string): true {
  const { url, mime, hash, filename, reference } = attrs;
  HostNotifier.send('openLink', {
    module: 'resource',
    action: 'open',
    eventType,
    href: url,
    mime,
    hash,
    filename,
    reference,
  });
  spareBlock(view);
  return true;
}
