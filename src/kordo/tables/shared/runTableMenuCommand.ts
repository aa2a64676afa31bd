import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { asUndoStep } from '../../base/commands/undoSteps';

/** Runs a command from a menu, where the note may be changed. What the menu picked goes before the fixed value. */
export function runTableMenuCommand(
  view: EditorView,
  { execCommand }: CommandModule,
  fixed?: unknown,
  picked?: unknown,
  focuses = true,
): void {
  if (!view.editable) return;
  execCommand?.({
    name: '',
    value: picked ?? fixed,
    state: view.state,
    dispatch: tr => view.dispatch(asUndoStep(tr)),
    view,
  });
  if (focuses) view.focus();
}
