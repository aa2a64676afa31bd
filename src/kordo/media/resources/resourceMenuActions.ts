import type { Node } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../../base/analytics/analyticsPlugin';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { openResource } from '../../base/resources/openResource';
import { copyByPlatform } from '../../base/utils/browserUtils';

/** What the menus of attachments, images, audio and video share. */
export function resourceMenuActions(view: EditorView, node: Node, getPos: () => number | undefined) {
  const { hash, url, reference } = node.attrs;
  const report = (label: string) => analyticsHelper(label, 'rightclick');
  return {
    preview() {
      HostNotifier.send('previewResource', { ...node.attrs });
      report('preview_attachement');
    },
    copy() {
      const pos = getPos();
      if (pos === undefined) return;
      view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
      copyByPlatform();
      report('copy_block');
    },
    download() {
      if (platform.getIsWin()) HostNotifier.send('menuCmd', { cmd: 'saveas', hash, url });
      else openResource(view, node, 'tap');
      report('download_block');
    },
    library() {
      HostNotifier.send('addtolibrary', { hash, url, reference });
      report('add_to_library');
    },
    audioToText() {
      HostNotifier.send('convertAudioToText', { hash, url, reference });
    },
    delete() {
      const pos = getPos();
      if (pos !== undefined) view.dispatch(view.state.tr.delete(pos, pos + 1));
      report('delete_block');
    },
  };
}
