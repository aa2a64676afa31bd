/*
 * Gathers the commands, node views, popover panel and plugins of the cards into one feature for
 * the editor. The views are made from late components, so this module can be loaded without the
 * code of the cards. A card's parts meet through its node type: the video command creates an
 * `onlinevideo` node, and the view under that same key draws it.
 */
import { inUndoSteps } from '../../base/commands/undoSteps';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { lateComponent } from '../../base/views/lateComponent';
import { mediaNodeView } from '../../base/views/mediaNodeView';
import { baiduMapCommand, baiduPanCommand } from './cardCommands';
import { cloudDriveCardPlugin } from './cloudDriveCardPlugin';
import { mapCardPlugin } from './mapCardPlugin';
import { meetingCardPlugin, updateWemeetBlock } from './meeting';
import { onlineVideoCommand } from './onlineVideoCommand';
import './cards.css';

/**
 * The dynamic import keeps the card out of the chunk that holds this module. The four cards name
 * the same chunk, so webpack bundles them together and loading one brings the others.
 */
const CloudDriveCard = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './CloudDriveCard')).CloudDriveCard,
);
const MapCard = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './MapCard')).MapCard,
);
const MeetingCard = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './MeetingCard')).MeetingCard,
);
const OnlineVideoBlockView = lateComponent(
  async () =>
    (await import(/* webpackChunkName: 'components' */ './OnlineVideoBlockView')).OnlineVideoBlockView,
);

/** What other services keep: meetings, files on a cloud drive, maps, videos. */
export const servicesFeature: EditorFeature = {
  commands: inUndoSteps({
    updateWemeetBlock,
    baidumap: baiduMapCommand,
    insertBaiduPanContent: baiduPanCommand,
    onlinevideo: onlineVideoCommand,
  }),
  nodeViews: {
    wemeet: mediaNodeView(MeetingCard, { class: 'wemeet-container' }),
    baidupan: mediaNodeView(CloudDriveCard, { class: 'baidupan-container readonly' }),
    baidumap: mediaNodeView(MapCard, { class: 'map-container' }),
    onlinevideo: mediaNodeView(OnlineVideoBlockView, { class: 'online-video-container' }),
  },
  panels: {
    embedPopover: {
      // One panel serves videos and maps, so either flag shows it.
      isShown: state => state.video.visible || state.mapPopover.show,
      field: () => 'text',
      load: async () => (await import('./EmbedPopover')).EmbedPopover,
    },
  },
  // The factories run at each call. The video is the one card here without a plugin in this list.
  plugins: () => [meetingCardPlugin(), cloudDriveCardPlugin(), mapCardPlugin()],
};
