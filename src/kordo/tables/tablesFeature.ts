import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/feature';
import { plainTableCommands } from './commands/plainTableCommands';

export const tablesFeature: EditorFeature = {
  commands: inUndoSteps({ ...plainTableCommands }),
};
