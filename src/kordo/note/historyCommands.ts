import { redo, redoDepth, undo, undoDepth } from 'prosemirror-history';
import type { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../base/commands/commandModule';
import { eventBus } from '../base/config/eventBus';
import { featureSwitch } from '../base/config/featureSwitch';
import { pluginKeys } from '../base/editor/pluginKeys';
import { showsVersion } from '../base/editor/sharedMetas';
import { focusChildNode } from '../base/page/domNodes';
import { isInsideTextInput } from '../base/page/textFields';
import { editorStore } from '../base/store/editorStore';
import { isStoredAlike } from '../base/vqml/vqmlWriter';
import { codeBlockAround } from './selection/codeBlockAround';

interface Direction {
  event: string;
  /** Steps of a note that isn't shared. */
  depth: (state: EditorState) => number;
  run: typeof undo;
  shared: 'undo' | 'redo';
  sharedHas: 'hasUndoOps' | 'hasRedoOps';
}

/** Goes back or on by one step that shows: one that ends where it began is passed over. */
function takeStep(view: EditorView, run: typeof undo): boolean {
  for (;;) {
    const { state } = view;
    if (!run(state, view.dispatch) || view.state === state) return false;
    if (!isStoredAlike(state.doc, view.state.doc)) return true;
  }
}

function historyCommand({ event, depth, run, shared, sharedHas }: Direction): CommandModule {
  return {
    execCommand({ state, dispatch, view, editor }) {
      const isShared = !!editorStore.getState().noteInformation.realtime;
      const sharedHistory = isShared ? pluginKeys.yUndo.getState(state) : undefined;
      if (!dispatch) return isShared ? !!sharedHistory?.[sharedHas] : depth(state) > 0;
      if (!featureSwitch.enabled || showsVersion(state)) return false;
      const focused = focusChildNode(document.getSelection());
      // The field that stands in for a code editor is the code's own.
      if (isInsideTextInput(focused) && !(focused as Element).matches('.code-waiting')) return false;
      const codeBlock = codeBlockAround(state.selection.$anchor);
      if (codeBlock !== undefined) {
        eventBus.trigger(event, codeBlock);
        return true;
      }
      if (!isShared) return takeStep(view, run);
      const acted = !!sharedHistory?.undoManager?.[shared]();
      if (acted) editor?.maybeStyleChangedNotification();
      return acted;
    },
  };
}

export const undoCommand = historyCommand({
  event: 'codeblockUndo',
  depth: undoDepth,
  run: undo,
  shared: 'undo',
  sharedHas: 'hasUndoOps',
});

export const redoCommand = historyCommand({
  event: 'codeblockRedo',
  depth: redoDepth,
  run: redo,
  shared: 'redo',
  sharedHas: 'hasRedoOps',
});
