/*
 * Registers the date chip with the editor: its commands, wrapped so that they fit the undo steps,
 * its node view, its plugin and its popover panel. The store decides whether that panel shows.
 */
import { inUndoSteps } from '../../base/commands/undoSteps';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { dateChipPlugin, dateNodeView } from './dateChipPlugin';
import {
  dateCommand,
  dateTaskInfoCommand,
  deleteDateTaskCommand,
  selectDateTaskCommand,
} from './dateCommands';

/** Dates in the text, and the tasks behind them. */
export const datesFeature: EditorFeature = {
  commands: inUndoSteps({
    date: dateCommand,
    selectdatetask: selectDateTaskCommand,
    deletedatetask: deleteDateTaskCommand,
    datetaskinfo: dateTaskInfoCommand,
  }),
  nodeViews: { date: dateNodeView },
  panels: {
    datetimePopover: {
      isShown: state => state.datetimePopover.show,
      // The import runs when the panel is loaded, so the popover's code isn't part of this
      // module's own imports.
      load: async () => (await import('./DatePopover')).DatePopover,
    },
  },
  plugins: () => [dateChipPlugin()],
};
