import type { EditorFeature } from '../base/editor/feature';
import { fullsizeHandlers } from '../base/editor/fullsizeHandlers';
import { sheetComponents } from '../base/widgets/sheetComponents';
import { AudioBlockView } from './audio/AudioBlock';
import { CloudDriveCard, cloudDriveCard } from './cards/CloudDriveCard';
import { MapCard, mapCardPlugin } from './cards/MapCard';
import { MeetingCard, meetingCard, updateWemeetBlock } from './cards/meeting';
import { OnlineVideo } from './cards/OnlineVideo';
import { cardNodeView, serviceCardPlugin } from './cards/serviceCard';
import { dateChipPlugin, dateNodeView } from './dates/dateChipPlugin';
import { fileNodeView, filesPlugin } from './files/filesPlugin';
import { windowsDropUpload } from './files/windowsDropUpload';
import { ForeignContentView } from './foreign/ForeignContentView';
import { closeImageGallery, openImageGallery } from './images/imageGallery';
import { imageNodeView, imagesPlugin } from './images/imagesPlugin';
import { lineHeightPastePlugin } from './minor/lineHeightPaste';
import { ruleNodeView, unsupportedNodeView } from './minor/rules';
import { whenLoaded } from './resources/ResourceFrame';
import { resourceMetaPlugin } from './resources/resourceMetaPlugin';
import { VideoBlockView } from './video/VideoBlock';

fullsizeHandlers.preview = { open: openImageGallery, close: closeImageGallery };
sheetComponents.mobileDateTimeComponent = async () => (await import('./sheets/MobileDateTimePicker')).default;
sheetComponents.mobileMenusComponent = async () => (await import('./sheets/MobileMenus')).default;

/** Pictures, files, dates, cards of other services and foreign markup. */
export const mediaFeature: EditorFeature = {
  commands: { updateWemeetBlock },
  nodeViews: {
    wemeet: cardNodeView(MeetingCard, 'wemeet-container'),
    baidupan: cardNodeView(CloudDriveCard, 'baidupan-container readonly'),
    baidumap: cardNodeView(MapCard, 'map-container'),
    onlinevideo: cardNodeView(OnlineVideo, 'online-video-container'),
    image: imageNodeView,
    img: imageNodeView,
    file: fileNodeView,
    audio: cardNodeView(whenLoaded(AudioBlockView), ''),
    video: cardNodeView(whenLoaded(VideoBlockView), ''),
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
    imagesPlugin(),
    filesPlugin(),
    dateChipPlugin(),
    serviceCardPlugin(meetingCard),
    serviceCardPlugin(cloudDriveCard),
    mapCardPlugin(),
    lineHeightPastePlugin(),
    windowsDropUpload(),
    resourceMetaPlugin(),
  ],
};
