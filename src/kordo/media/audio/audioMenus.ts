/*
 * Builds the hover and context menus of a recording from the shared player items, replacing with
 * false those that the client doesn't get.
 */
import { deployment } from '../../../common/deployment';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { editorStore } from '../../base/store/editorStore';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { numbered } from '../../base/widgets/chrome/blockMenus';
import { type ResourceBlock, resourceMenuActions } from '../resources/resourceMenuActions';
import { downloadItem, playerMenuItems } from '../resources/resourceMenuItems';
import type { Rename } from '../resources/useRename';

const audioTranscribableExtensions = ['.mp3', '.wav', '.m4a', '.amr', '.wma'];

/**
 * The extension is compared with its dot and in lower case: ".MP3" passes, "mp3" doesn't. A user
 * without a serviceHost doesn't count as international.
 */
function canTranscribe(ext: string): boolean {
  const isInternational = editorStore.getState().user.serviceHost?.includes(deployment.internationalDomain);
  if (platform.getIsWeb() || editorConfig.getConfig().env.isSabrotel || isInternational) return false;
  return audioTranscribableExtensions.includes(ext.toLowerCase());
}

export function audioMenus(block: ResourceBlock, pauseAudio: () => void, rename: Rename) {
  const items = playerMenuItems(block, pauseAudio, rename.start);
  const { copy, library } = items;
  const preview = !platform.getIsWin() && items.preview;
  const audioToText = canTranscribe(rename.ext) && items.audioToText;
  const isOpenedByLink = platform.getIsWeb() && editorConfig.getConfig().mode !== 'h5';
  // On the web outside the h5 mode the item runs the block's open action. If there was no download
  // item, none is made.
  const download =
    items.download && isOpenedByLink ? downloadItem(resourceMenuActions(block).open) : items.download;
  // The bare rename action is there for callers with a button of their own, such as the pencil in
  // the block's header.
  return {
    rename: items.rename.action,
    hover: [
      ...numbered([preview, audioToText, copy, download, library, items.delete]),
      ...commentMenuItem(block),
    ],
    context: [preview, copy, items.rename, download, library, audioToText, items.delete],
  };
}
