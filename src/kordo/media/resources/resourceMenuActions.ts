/*
 * Turns a block into the actions its menus offer, most of them a message to the host. Attributes
 * are read when an action runs, through `node`, and several actions then report to analytics under
 * a label of their own.
 */
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { openResource } from '../../base/resources/openResource';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { blockAt, copyBlock, deleteBlock } from '../../base/views/blockActions';

export type ResourceBlock = Pick<NodeViewProps, 'view' | 'node' | 'getPos'>;

/** What the menus of attachments, images, audio and video share. */
export function resourceMenuActions(block: ResourceBlock) {
  // The host may have updated the resource since the menu opened.
  const node = () => blockAt(block)?.node ?? block.node;
  const report = (label: string) => analyticsHelper(label, 'rightclick');
  // For messages that need only the resource's identity.
  const tell = (name: string) => {
    const { hash, url, reference } = node().attrs;
    HostNotifier.send(name, { hash, url, reference });
  };
  const menuCmd = (cmd: string) => {
    const { hash, url, reference } = node().attrs;
    // `reference` goes along for 'markup' alone; for other commands the spread of false adds
    // nothing.
    HostNotifier.send('menuCmd', { cmd, hash, url, ...(cmd === 'markup' && { reference }) });
  };
  const open = () => void openResource(block.view, node(), 'tap');
  return {
    menuCmd,
    open,
    preview() {
      // Sends a copy of all attributes, not just the three that identify the resource.
      HostNotifier.send('previewResource', { ...node().attrs });
      report('preview_attachement');
    },
    copy() {
      copyBlock(block);
      report('copy_block');
    },
    download() {
      // Windows has the host save the file; elsewhere a download is the same as opening.
      if (platform.getIsWin()) menuCmd('saveas');
      else open();
      report('download_block');
    },
    library() {
      tell('addtolibrary');
      report('add_to_library');
    },
    // Unlike its neighbours, it reports nothing to analytics.
    audioToText: () => tell('convertAudioToText'),
    delete() {
      deleteBlock(block);
      // Who has only read so far can take it back by key.
      if (document.activeElement === document.body) block.view.focus();
      report('delete_block');
    },
  };
}
