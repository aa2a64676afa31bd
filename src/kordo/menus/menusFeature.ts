/*
 * Bundles the menus into one feature: commands that run as undo steps, panels shown according to
 * the store, and the plugins that drive them. Components are imported when their loader is called,
 * which keeps them out of the first load.
 */
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { mobileMenuRegistry } from '../base/widgets/sheet/mobileMenuRegistry';
import { convertBlockCommand, deleteBlockCommand, placeInsertBlockCommand } from './blockCommands';
import { closeOrphansPlugin } from './closeOrphans';
import { convertButtonPlugin } from './convertMenu/convertButtonPlugin';
import { insertMenuPlugin } from './insertMenu/insertMenuPlugin';
import { selectMenuPlugin } from './selectMenu/selectMenuPlugin';
import './tools.css';

// Runs as soon as the module is imported, before any editor asks for the feature; the sheets
// themselves load later.
mobileMenuRegistry.mobileDateTimeComponent = async () =>
  (await import('./sheets/MobileDateTimePicker')).default;
mobileMenuRegistry.mobileMenusComponent = async () => (await import('./sheets/MobileMenus')).default;

/** The menus of a new line, a block and a selection, and a phone's sheets. */
export const menusFeature: EditorFeature = {
  commands: inUndoSteps({
    convertblock: convertBlockCommand,
    deleteblock: deleteBlockCommand,
    placeinsertblock: placeInsertBlockCommand,
  }),
  panels: {
    insertMenu: {
      isShown: state => state.insertMenu.show,
      load: async () => (await import('./insertMenu/InsertMenu')).InsertMenu,
    },
    convertMenu: {
      isShown: state => state.convertMenu.show,
      field: () => 'text',
      load: async () => (await import('./convertMenu/ConvertMenu')).ConvertMenu,
    },
    mobileContainer: {
      isShown: state => state.mobileContainer.menus.state === 'on',
      load: async () => (await import('./sheets/MobileContainer')).MobileContainer,
    },
  },
  // Made anew on each call, as `selectMenuPlugin` keeps its view, timers and mouse button in its
  // closure, which two editors must not share.
  plugins: () => [insertMenuPlugin(), convertButtonPlugin(), selectMenuPlugin(), closeOrphansPlugin()],
};
