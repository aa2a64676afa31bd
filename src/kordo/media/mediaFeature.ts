import type { EditorFeature } from '../base/editor/feature';
import { dateChipPlugin, dateNodeView } from './dates/dateChipPlugin';
import { fileNodeView, filesPlugin } from './files/filesPlugin';
import { imageNodeView, imagesPlugin } from './images/imagesPlugin';

/** Pictures, files and dates of the note. */
export const mediaFeature: EditorFeature = {
  nodeViews: { image: imageNodeView, img: imageNodeView, file: fileNodeView, date: dateNodeView },
  panels: {
    imageLinkMenu: {
      isShown: state => state.imageLinkMenu.position !== null,
      load: async () => (await import('./images/ImageLinkMenu')).ImageLinkMenu,
    },
    datetimePopover: {
      isShown: state => state.datetimePopover.show,
      load: async () => (await import('./dates/DatePopover')).DatePopover,
    },
  },
  plugins: () => [imagesPlugin(), filesPlugin(), dateChipPlugin()],
};
