import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { asUndoStep } from '../../base/commands/undoSteps';
import { type KeptRange, keepNode } from '../../base/document/keptRanges';
import { findAnyCell } from '../../base/tables/tableFinders';

type RunCommand = (command: CommandModule, fixed?: unknown, picked?: unknown, focuses?: boolean) => void;

let cell: KeptRange | undefined;

/**
 * Runs the commands of a menu that opens now for the selected cells. Once somebody else has deleted these, others are
 * selected, for which nobody has opened it.
 */
export function commandsOfCellMenu(view: EditorView): RunCommand {
  cell?.drop();
  const found = findAnyCell(view.state.selection.$from);
  const own = found ? keepNode(view, found.pos) : undefined;
  cell = own;
  return (...call) => {
    if (!own?.isGone) runCommand(view, ...call);
  };
}

/** Only where the note may be changed. What the menu picked goes before the fixed value. */
function runCommand(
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
