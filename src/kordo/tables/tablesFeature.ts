/*
 * Gathers what plain and smart tables add to the editor into one feature object: commands, node
 * views, popup panels and plugins. The popup components are fetched by dynamic import when they
 * are first asked for, on mobile through a registry that is filled as soon as this module is
 * loaded. A panel is shown for as long as its part of the state holds at least one popup.
 */
import { DOMSerializer } from 'prosemirror-model';
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { findSmartTable } from '../base/tables/tableFinders';
import { tableKinds } from '../base/tables/tableKinds';
import { keepFields } from '../base/views/keepFields';
import { mobileMenuRegistry } from '../base/widgets/sheet/mobileMenuRegistry';
import { SmartTableCellView } from './cells/SmartTableCellView';
import { plainTableCommands } from './commands/plainTableCommands';
import { smartTableCommands } from './commands/smartTableCommands';
import { TableNodeView } from './plain/TableNodeView';
import { tablePlugin } from './plain/tablePlugin';
import { columnResizing } from './shared/frame/columnResizing';
import { lentCellsPlugin } from './shared/lentCellsPlugin';
import { tableEditingPlugin } from './shared/tableEditingPlugin';
import { crossedRowsPlugin } from './smart/crossedRowsPlugin';
import { moreActionCommand } from './smart/moreActionCommand';
import { SmartTableNodeView } from './smart/SmartTableNodeView';
import { smartTableCellPlugin } from './smart/smartTableCellPlugin';
import { openMenuOfSmartCells, smartTablePlugin } from './smart/smartTablePlugin';

/**
 * The module system keeps a loaded module, so the four mobile entries share one load, whichever is
 * asked for first.
 */
const cellSheets = () => import('./cells/popups/cellSheetComponents');
mobileMenuRegistry.mobileSliderGroupComponent = async () => (await cellSheets()).MobileSlider;
mobileMenuRegistry.mobileContactComponent = async () => (await cellSheets()).MobileContactPicker;
mobileMenuRegistry.mobileSelectComponent = async () => (await cellSheets()).MobileOptionEditor;
mobileMenuRegistry.mobileTablePopupComponent = async () => (await cellSheets()).MobileColumnType;

/**
 * Popups are kept as entries of an object, so an empty object, not a missing one, means that
 * nothing is open.
 */
const hasEntries = ({ popups }: { popups: object }) => Object.keys(popups).length > 0;

/** Plain and smart tables. */
export const tablesFeature: EditorFeature = {
  commands: inUndoSteps({
    ...plainTableCommands,
    ...smartTableCommands,
    smarttablemoreaction: moreActionCommand,
  }),
  nodeViews: {
    // getPos is handed on as a function because the position of a node shifts with each edit
    // before it.
    table: (node, view, getPos, decorations) => new TableNodeView(node, view, getPos, decorations),
    smarttable: keepFields(
      table => table.firstChild?.firstChild?.attrs.blockId,
      (node, view, getPos, decorations) => new SmartTableNodeView(node, view, getPos, decorations),
    ),
    // Both kinds of table share the td node, so the surroundings decide when the view is made. A
    // plain cell is drawn from its schema: renderSpec returns dom and contentDOM, which is the
    // shape ProseMirror expects of a node view. If getPos gives undefined, position 0 is looked
    // at, which lies outside any table.
    td: (node, view, getPos, decorations) =>
      findSmartTable(view.state.doc.resolve(getPos() ?? 0))
        ? new SmartTableCellView(node, view, getPos, decorations)
        : DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node)),
  },
  panels: {
    columnType: {
      isShown: ({ tablepopup }) => hasEntries(tablepopup),
      load: async () => (await import('./cells/popups/TablePopup')).TablePopupContainer,
    },
    cellOptions: {
      isShown: ({ tableSelect }) => hasEntries(tableSelect),
      field: () => 'text',
      load: async () => (await import('./cells/popups/TableSelectPopup')).TableSelectPopupContainer,
    },
    cellMembers: {
      isShown: ({ contact }) => hasEntries(contact),
      field: () => 'text',
      load: async () => (await import('./cells/popups/ContactPicker')).ContactPopupContainer,
    },
    cellDates: {
      isShown: ({ timepicker }) => hasEntries(timepicker),
      field: () => 'text',
      load: async () => (await import('./cells/popups/TimePicker')).TimePickerContainer,
    },
  },
  // Each call makes new plugin instances. ProseMirror offers an event to the plugins in this order
  // and stops at the first that handles it, so moving an entry can change which one answers.
  plugins: () => [
    lentCellsPlugin(),
    columnResizing(tableKinds.table),
    columnResizing(tableKinds.smarttable),
    smartTableCellPlugin(),
    crossedRowsPlugin(),
    smartTablePlugin(),
    tablePlugin(),
    tableEditingPlugin(openMenuOfSmartCells),
  ],
};
