import type { EditorFeature } from '../base/editor/feature';
import { imageNodeView, imagesPlugin } from './images/imagesPlugin';

/** Pictures and files of the note. */
export const mediaFeature: EditorFeature = {
  nodeViews: { image: imageNodeView, img: imageNodeView },
  panels: {
    imageLinkMenu: {
      isShown: state => state.imageLinkMenu.position !== null,
      load: async () => (await import('./images/ImageLinkMenu')).ImageLinkMenu,
    },
  },
  plugins: () => [imagesPlugin()],
};
