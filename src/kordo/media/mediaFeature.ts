import type { EditorFeature } from '../base/editor/feature';
import { dateChipPlugin, dateNodeView } from './dates/dateChipPlugin';
import { fileNodeView, filesPlugin } from './files/filesPlugin';
import { ForeignContentView } from './foreign/ForeignContentView';
import { imageNodeView, imagesPlugin } from './images/imagesPlugin';

/** Pictures, files, dates and foreign markup of the note. */
export const mediaFeature: EditorFeature = {
  nodeViews: {
    image: imageNodeView,
    img: imageNodeView,
    file: fileNodeView,
    date: dateNodeView,
    foreigncontent: (node, view, getPos) => new ForeignContentView(node, view, getPos),
  },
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
