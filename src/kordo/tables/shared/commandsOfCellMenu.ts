import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { asUndoStep } from '../../base/commands/undoSteps';
import { lendCells } from '../../base/tables/LentCells';
import { findAnyTable, findCellById, isTableCell } from '../../base/tables/tableFinders';
import { forEachSelectedCell } from '../../base/tables/tableSelection';

interface CellMenu {
  runCommand: (command: CommandModule, fixed?: unknown, picked?: unknown, focuses?: boolean) => void;
  /** None of the cells is left. */
  isGone: () => boolean;
}

/**
 * Runs the commands of a menu that opens now for the selected cells. Others may have moved or deleted these by the time
 * that something is chosen, and the selection is then on cells for which nobody has opened it.
 */
export function commandsOfCellMenu(view: EditorView): CellMenu {
  const { selection } = view.state;
  const own = new Set<string>();
  forEachSelectedCell(selection, ({ attrs }) => own.add(attrs.blockId));
  const others = new Set<string>();
  findAnyTable(selection.$from)?.node.descendants(node => {
    if (isTableCell(node) && !own.has(node.attrs.blockId)) others.add(node.attrs.blockId);
    return !node.isTextblock;
  });
  return {
    runCommand(...call) {
      if (!own.size || selectAgain(view, own, others)) runCommand(view, ...call);
    },
    isGone: () => own.size > 0 && [...own].every(name => findCellById(view.state.doc, name) === undefined),
  };
}

/** False once the own cells are gone, or can't be selected without others. */
function selectAgain(view: EditorView, own: ReadonlySet<string>, others: ReadonlySet<string>): boolean {
  const holdsOnlyOwn = () => {
    const names: string[] = [];
    forEachSelectedCell(view.state.selection, ({ attrs }) => names.push(attrs.blockId));
    return names.some(name => own.has(name)) && !names.some(name => others.has(name));
  };
  if (holdsOnlyOwn()) return true;
  const { doc, tr, selection } = view.state;
  const places = [...own].flatMap(name => findCellById(doc, name) ?? []).sort((a, b) => a - b);
  const [first, last] = [places[0], places[places.length - 1]];
  if (first === undefined || findAnyTable(doc.resolve(first))?.pos !== findAnyTable(doc.resolve(last))?.pos)
    return false;
  view.dispatch(lendCells(tr.setSelection(CellSelection.create(doc, first, last)), selection));
  return holdsOnlyOwn();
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
