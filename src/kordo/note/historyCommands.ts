import { redoDepth, undoDepth } from 'prosemirror-history';
import type { EditorState } from 'prosemirror-state';
import { codeBlockAround } from '../base/blocks/codeBlocks';
import type { CommandModule } from '../base/commands/commandModule';
import { type HistoryDirection, stepNote } from '../base/commands/stepNote';
import { eventBus } from '../base/config/eventBus';
import { featureSwitch } from '../base/config/featureSwitch';
import { pluginKeys } from '../base/editor/pluginKeys';
import { showsVersion } from '../base/editor/sharedMetas';
import { isAboveText } from '../base/page/focusNoteTitle';
import { isInsideTextInput } from '../base/page/textFields';
import { editorStore } from '../base/store/editorStore';
import { storeSelectors } from '../base/store/storeSelectors';
import { stepField } from './fieldHistoryPlugin';

interface Direction {
  event: string;
  /** Steps of a note that isn't shared. */
  depth: (state: EditorState) => number;
  direction: HistoryDirection;
  sharedHas: 'hasUndoOps' | 'hasRedoOps';
}

function historyCommand({ event, depth, direction, sharedHas }: Direction): CommandModule {
  return {
    execCommand({ state, dispatch, view, editor }) {
      const isShared = storeSelectors.isNoteShared();
      const sharedHistory = isShared ? pluginKeys.yUndo.getState(state) : undefined;
      const hasSteps = isShared ? !!sharedHistory?.[sharedHas] : depth(state) > 0;
      if (!dispatch) return hasSteps;
      if (!featureSwitch.enabled || showsVersion(state)) return false;
      // The page's selection stays beside a field that one has left for a button.
      const focused = document.activeElement;
      // The replace field still has the focus, and its own steps.
      if (editorStore.getState().searchAndReplaceDialog.hasReplaced && focused?.closest('search'))
        return stepNote(view, direction);
      // The field that stands in for a code editor is the code's own.
      // What a slider or a switch has changed is the note's.
      if (isInsideTextInput(focused) && !focused?.matches('.code-waiting, [type=range], [type=checkbox]')) {
        if (stepField(direction)) return true;
        if (direction !== 'undo' || !hasSteps || !isAboveText()) return false;
        view.focus();
      }
      const codeBlock = codeBlockAround(state.selection.$anchor);
      if (codeBlock !== undefined) {
        eventBus.trigger(event, codeBlock);
        return true;
      }
      const acted = stepNote(view, direction);
      if (acted && isShared) editor?.maybeStyleChangedNotification();
      return acted;
    },
  };
}

export const undoCommand = historyCommand({
  event: 'codeblockUndo',
  depth: undoDepth,
  direction: 'undo',
  sharedHas: 'hasUndoOps',
});

export const redoCommand = historyCommand({
  event: 'codeblockRedo',
  depth: redoDepth,
  direction: 'redo',
  sharedHas: 'hasRedoOps',
});
