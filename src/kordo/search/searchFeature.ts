/*
 * Bundles the search commands, the dialog and the plugins into one feature for the editor to
 * register. Commands and plugins belong together: a search hands its highlights to plugin state
 * through a transaction, so without the plugins it would answer but paint nothing.
 */
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { searchHighlightPlugin } from './dialog/searchHighlightPlugin';
import { findBlockPlugin } from './findBlockPlugin';
import { findPlugin } from './findPlugin';
import { hostSearchPlugin } from './hostSearchPlugin';
import {
  accentuateCommand,
  destroyHighlightBarCommand,
  findBlockCommand,
  locateResourcesCommand,
  replaceCommand,
} from './replaceCommands';
import { searchCommand } from './searchCommand';

/** Finding and replacing, by the host's bar and the page's own dialog. */
export const searchFeature: EditorFeature = {
  commands: inUndoSteps({
    search: searchCommand,
    replace: replaceCommand,
    findBlock: findBlockCommand,
    accentuate: accentuateCommand,
    locateresources: locateResourcesCommand,
    destroyhighlightbar: destroyHighlightBarCommand,
  }),
  panels: {
    searchDialog: {
      isShown: state => state.searchAndReplaceDialog.show,
      field: () => 'text',
      // The dialog's code is fetched when this is first called, which keeps it out of the editor's
      // initial load.
      load: async () => (await import('./dialog/SearchDialog')).SearchDialog,
    },
  },
  plugins: () => [findPlugin(), findBlockPlugin(), hostSearchPlugin(), searchHighlightPlugin()],
};
