import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/feature';
import { tableKinds } from '../base/tables/tableKinds';
import { plainTableCommands } from './commands/plainTableCommands';
import { columnResizing } from './plain/columnResizing';
import { TableNodeView } from './plain/TableNodeView';
import { tableEditingPlugin } from './plain/tableEditingPlugin';
import { tablePlugin } from './plain/tablePlugin';

/** Plain and smart tables. */
export const tablesFeature: EditorFeature = {
  commands: inUndoSteps({ ...plainTableCommands }),
  nodeViews: {
    table: (node, view, getPos, decorations) => new TableNodeView(node, view, getPos, decorations),
  },
  plugins: () => [columnResizing(tableKinds.table), tablePlugin(), tableEditingPlugin()],
};
