import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { playerIcons } from '../../../common/ui/player/playerIcons';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { isMacAudio, isPcImageOrPdf, isWebImageOrPdf } from '../../base/resources/fileTypes';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { type OfferedItem, shownItems } from '../../base/widgets/chrome/blockMenus';
import type { HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { resourceIcons } from '../resources/resourceIcons';
import { type ResourceBlock, resourceMenuActions } from '../resources/resourceMenuActions';
import { downloadItem, menuItem, windowsMarkupItem, windowsMenuItems } from '../resources/resourceMenuItems';
import { STATE } from '../resources/resourceState';
import {
  reportFolding,
  requestAttachmentDisplay,
  requestAudioPlay,
  simulateResourceLoading,
  simulateResourceState,
} from './fileActions';

const box = '<rect x="4.5" y="4.5" width="15" height="15" rx="1.5"/>';
const inlineIcon = defineIcon('file-inline', `${box}<path d="M4.5 9h15"/>`);
const rowIcon = defineIcon('file-row', '<rect x="4.5" y="8.5" width="15" height="7" rx="1.5"/>');

const canSave = () => !editorConfig.getConfig().resourceConfig.disableResourceSave;

function displayItem(block: ResourceBlock): HoverMenuItem {
  const isInline = block.node.attrs.viewAsAttachment === false;
  const toggle = () => {
    requestAttachmentDisplay(block, isInline);
    reportFolding();
  };
  return isInline
    ? menuItem('Display as attachment', rowIcon, toggle)
    : menuItem('Display inline', inlineIcon, toggle);
}

function simulations(block: ResourceBlock): HoverMenuItem[] {
  const all: [string, () => void][] = [
    ['Simulate Loaded', () => simulateResourceState(block, STATE.LOADED)],
    ['Simulate Unloaded', () => simulateResourceState(block, STATE.UNLOADED)],
    ['Simulate Loading', () => simulateResourceLoading(block)],
    ['Simulate Error', () => simulateResourceState(block, 'error')],
  ];
  return all.map(([tip, action], index) => ({ id: String(7 + index), tip, icon: commonIcons.plus, action }));
}

export function fileHoverMenu(block: ResourceBlock, rename: () => void, canInline: boolean): HoverMenuItem[] {
  const { mime, filename, url, reference, playing } = block.node.attrs;
  const actions = resourceMenuActions(block);
  const canMarkupOnWeb = isWebImageOrPdf(mime, filename, url);
  const annotate = () => {
    if (platform.getIsMac()) HostNotifier.send('annotate', { src: url, reference });
    else actions.menuCmd('markup');
    analyticsHelper('annotation', 'rightclick');
  };
  return shownItems([
    (isPcImageOrPdf(mime, filename, url) || canMarkupOnWeb) && {
      id: 'annotation',
      ...menuItem('Annotate', resourceIcons.annotate, annotate),
      disabled: canMarkupOnWeb,
    },
    { id: 'rename', ...menuItem('file menu rename', commonIcons.pencil, rename) },
    canInline && { id: 'toggle', ...displayItem(block) },
    platform.getIsWeb() && {
      id: 'preview',
      ...menuItem('file menu quick look', hoverMenuIcons.preview, actions.preview),
      disabled: true,
    },
    isMacAudio(mime, filename, url) && {
      id: 'play',
      ...menuItem('Play', playing ? playerIcons.pause : playerIcons.play, () => requestAudioPlay(block)),
    },
    canSave() && downloadItem(actions.download),
    { id: 'delete', ...menuItem('file menu delete', hoverMenuIcons.del, actions.delete) },
    ...(editorConfig.getConfig().includeResourceSimulations ? simulations(block) : []),
    ...commentMenuItem(block),
  ]);
}

export function fileContextMenu(block: ResourceBlock, rename: () => void, canInline: boolean): OfferedItem[] {
  const { mime, filename, url } = block.node.attrs;
  return [
    ...windowsMenuItems(block, rename, canSave()),
    canInline && displayItem(block),
    isPcImageOrPdf(mime, filename, url) && windowsMarkupItem(block, 'PDF'),
  ];
}
