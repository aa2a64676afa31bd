import type { EditorFeature } from '../base/editor/EditorFeature';
import { fullsizeHandlers } from '../base/editor/fullsizeHandlers';
import { lateComponent } from '../base/views/lateComponent';
import { pressesPlugin } from '../base/views/oncePerPress';
import { mobileMenuRegistry } from '../base/widgets/sheet/mobileMenuRegistry';
import { cloudDriveCardPlugin } from './cards/cloudDriveCardPlugin';
import { mapCardPlugin } from './cards/mapCardPlugin';
import { meetingCardPlugin, updateWemeetBlock } from './cards/meeting';
import { dateChipPlugin, dateNodeView } from './dates/dateChipPlugin';
import { filesPlugin } from './files/filesPlugin';
import { windowsDropUpload } from './files/windowsDropUpload';
import { ForeignContentView } from './foreign/ForeignContentView';
import { mediaNodeView } from './frame/mediaNodeView';
import { imageCaretPlugin } from './images/imageCaretPlugin';
import { closeImageGallery, openImageGallery } from './images/imageGallery';
import { imageNodeView, imagesPlugin } from './images/imagesPlugin';
import { lineHeightPastePlugin } from './minor/lineHeightPaste';
import { ruleNodeView, unsupportedNodeView } from './minor/ruleViews';
import { resourcesPlugin } from './resources/resourcesPlugin';
import './cards/cards.css';
import './resources/resources.css';
import './files/files.css';

const CloudDriveCard = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './cards/CloudDriveCard')).CloudDriveCard,
);
const MapCard = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './cards/MapCard')).MapCard,
);
const MeetingCard = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './cards/MeetingCard')).MeetingCard,
);
const OnlineVideoBlockView = lateComponent(
  async () =>
    (await import(/* webpackChunkName: 'components' */ './cards/OnlineVideoBlockView')).OnlineVideoBlockView,
);
const FileBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './files/FileBlock')).FileBlock,
);
const AudioBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './resources/playerBlocks')).AudioBlock,
);
const VideoBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './resources/playerBlocks')).VideoBlock,
);

fullsizeHandlers.preview = { open: openImageGallery, close: closeImageGallery };
mobileMenuRegistry.mobileDateTimeComponent = async () =>
  (await import('./sheets/MobileDateTimePicker')).default;
mobileMenuRegistry.mobileMenusComponent = async () => (await import('./sheets/MobileMenus')).default;

/** Pictures, files, dates, cards of other services and foreign markup. */
export const mediaFeature: EditorFeature = {
  commands: { updateWemeetBlock },
  nodeViews: {
    wemeet: mediaNodeView(MeetingCard, { class: 'wemeet-container' }),
    baidupan: mediaNodeView(CloudDriveCard, { class: 'baidupan-container readonly' }),
    baidumap: mediaNodeView(MapCard, { class: 'map-container' }),
    onlinevideo: mediaNodeView(OnlineVideoBlockView, { class: 'online-video-container' }),
    image: imageNodeView,
    img: imageNodeView,
    file: mediaNodeView(FileBlock),
    audio: mediaNodeView(AudioBlock, { style: 'display:flex;flex-direction: column;' }),
    video: mediaNodeView(VideoBlock),
    date: dateNodeView,
    hr: ruleNodeView,
    fallback: unsupportedNodeView,
    foreigncontent: (node, view, getPos) => new ForeignContentView(node, view, getPos),
  },
  panels: {
    imageLinkMenu: {
      isShown: state => state.imageLinkMenu.position !== null,
      load: async () => (await import('./images/ImageLinkMenu')).ImageLinkMenu,
    },
    imageGallery: {
      isShown: state => state.preview !== null,
      load: async () => (await import('./images/GalleryView')).GalleryView,
    },
    mobileContainer: {
      isShown: state => state.mobileContainer.menus.state === 'on',
      load: async () => (await import('./sheets/MobileContainer')).MobileContainer,
    },
    datetimePopover: {
      isShown: state => state.datetimePopover.show,
      load: async () => (await import('./dates/DatePopover')).DatePopover,
    },
  },
  plugins: () => [
    pressesPlugin(),
    imagesPlugin(),
    imageCaretPlugin(),
    filesPlugin(),
    dateChipPlugin(),
    meetingCardPlugin(),
    cloudDriveCardPlugin(),
    mapCardPlugin(),
    lineHeightPastePlugin(),
    windowsDropUpload(),
    resourcesPlugin(),
  ],
};
