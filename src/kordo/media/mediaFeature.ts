/*
 * Gathers what the editor needs for media in a note into one EditorFeature: commands, node views,
 * panels and plugins. The commands pass through inUndoSteps as one group, while the block
 * components and both panels are fetched by dynamic import. Importing the module has effects of
 * its own as well: it fills the preview slot of fullsizeHandlers and brings in two stylesheets.
 */
import type { Node } from 'prosemirror-model';
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { fullsizeHandlers } from '../base/resources/fullsizeHandlers';
import { keepFields } from '../base/views/keepFields';
import { lateComponent } from '../base/views/lateComponent';
import { mediaNodeView } from '../base/views/mediaNodeView';
import { pressesPlugin } from '../base/views/oncePerPress';
import { filesPlugin } from './files/filesPlugin';
import { windowsDropUpload } from './files/windowsDropUpload';
import { imageCaretPlugin } from './images/imageCaretPlugin';
import { closeImageGallery, openImageGallery } from './images/imageGallery';
import { imageNodeView, imagesPlugin } from './images/imagesPlugin';
import {
  attachmentStatusCommand,
  audioDurationCommand,
  audioWaveDataCommand,
  playAudioCommand,
  renameAttachmentCommand,
  uploadProgressCommand,
} from './mediaCommands';
import { resourcesCommand } from './resources/resourcesCommand';
import { resourcesPlugin } from './resources/resourcesPlugin';
import './resources/resources.css';
import './files/files.css';

/**
 * This and the next two name the same webpack chunk, so their modules are bundled together and the
 * first block needed fetches the code of the others too.
 */
const FileBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './files/FileBlock')).FileBlock,
);
const AudioBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './resources/playerBlocks')).AudioBlock,
);
const VideoBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './resources/playerBlocks')).VideoBlock,
);

/**
 * The key that keepFields is given for image, file, audio and video; `img` goes without it.
 */
const byHash = ({ attrs }: Node) => attrs.hash;

// Runs once, at the first import of this module; until then the preview slot doesn't hold the
// gallery.
fullsizeHandlers.preview = { open: openImageGallery, close: closeImageGallery };

/** Pictures, recordings, videos and other files that belong to the note. */
export const mediaFeature: EditorFeature = {
  commands: inUndoSteps({
    resources: resourcesCommand,
    renameattachment: renameAttachmentCommand,
    setResourceUploadProgress: uploadProgressCommand,
    playaudio: playAudioCommand,
    attachmentstatuschanged: attachmentStatusCommand,
    audiowavedata: audioWaveDataCommand,
    audioDuration: audioDurationCommand,
  }),
  nodeViews: {
    image: keepFields(byHash, imageNodeView),
    img: imageNodeView,
    file: keepFields(byHash, mediaNodeView(FileBlock)),
    audio: keepFields(byHash, mediaNodeView(AudioBlock, { style: 'display:flex;flex-direction: column;' })),
    video: keepFields(byHash, mediaNodeView(VideoBlock)),
  },
  panels: {
    imageLinkMenu: {
      // Only null hides the menu; a falsy position such as 0 would still show it.
      isShown: state => state.imageLinkMenu.position !== null,
      field: state => !!state.imageLinkMenu.isPressed && 'text',
      load: async () => (await import('./images/ImageLinkMenu')).ImageLinkMenu,
    },
    imageGallery: {
      isShown: state => state.preview !== null,
      load: async () => (await import('./images/GalleryView')).GalleryView,
    },
  },
  // A function, so that each call makes new plugin instances. ProseMirror asks plugins in their
  // order, so moving an entry can change who handles an event first.
  plugins: () => [
    pressesPlugin(),
    imagesPlugin(),
    imageCaretPlugin(),
    filesPlugin(),
    windowsDropUpload(),
    resourcesPlugin(),
  ],
};
