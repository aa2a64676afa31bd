/*
 * Bundles the link commands, the popover panel and both link plugins into one feature for the
 * editor.
 */
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { composedLinkPlugin } from './composedLinkPlugin';
import { createLinkCommand } from './createLinkCommand';
import { linkInfoCommand, unlinkCommand } from './linkCommands';
import { linkPopoverPlugin } from './linkPopoverPlugin';

/** Text that leads somewhere. */
export const linksFeature: EditorFeature = {
  commands: inUndoSteps({
    createlink: createLinkCommand,
    unlink: unlinkCommand,
    linkinfo: linkInfoCommand,
  }),
  panels: {
    linkPopover: {
      isShown: state => state.linkPopover.displayMode !== 'hidden',
      // The info panel has no field to fill in and gives false; the other modes name 'text'.
      field: state => state.linkPopover.displayMode !== 'info' && 'text',
      // The component is imported only when the panel is loaded.
      load: async () => (await import('./LinkPopover')).LinkPopover,
    },
  },
  plugins: () => [linkPopoverPlugin(), composedLinkPlugin()],
};
