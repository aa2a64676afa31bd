import { Plugin, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection, inSameTable } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import type { XmlFragment } from 'yjs';
import { isAppended, isUndoStep } from '../../base/commands/undoSteps';
import { textBeside } from '../../base/document/places';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { showsShared } from '../../base/editor/sharedMetas';
import { lendCells } from '../../base/tables/LentCells';
import { isTableCell } from '../../base/tables/tableFinders';
import { type LongStep, SharedUndoManager } from '../moves/undo/SharedUndoManager';
import type { CollabBinding } from './CollabBinding';
import { findSelection, type KeptSelection, keepSelection } from './keptSelection';

/** Where the last change was. Writing that goes on elsewhere is a step of its own. */
class EditedRanges {
  private ranges: number[] = [];

  /** Others have changed the note. */
  follow({ mapping }: Transaction): void {
    this.ranges = this.ranges.map((pos, i) => mapping.map(pos, i % 2 ? 1 : -1));
  }

  /** Takes in a change; answers whether it goes on where the last one was. Formatting moves nothing. */
  goesOn({ mapping }: Transaction): boolean {
    const [first] = mapping.maps;
    let touches = !this.ranges.length;
    let moves = false;
    first?.forEach((start, end) => {
      moves = true;
      for (let i = 0; i < this.ranges.length; i += 2)
        touches ||= start <= this.ranges[i + 1] && end >= this.ranges[i];
    });
    const changed: number[] = [];
    mapping.maps.at(-1)?.forEach((_from, _to, start, end) => {
      changed.push(start, end);
    });
    if (changed.length) this.ranges = changed;
    return touches || !moves;
  }
}

/** Right behind the last thing that a change has changed. */
function endOfChange({ mapping }: Transaction): number | undefined {
  let end: number | undefined;
  mapping.maps.forEach((map, i) => {
    const later = mapping.slice(i + 1);
    map.forEach((_from, _to, _start, to) => {
      end = Math.max(end ?? 0, later.map(to));
    });
  });
  return end;
}

export interface YUndoState {
  undoManager: SharedUndoManager;
  readonly hasUndoOps: boolean;
  readonly hasRedoOps: boolean;
  /** What is written next is undone alone, and then the selection is this one again. */
  startStep(selection: KeptSelection): void;
}

/** On a change that belongs to a long step. */
export interface YUndoMeta {
  step?: LongStep;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    yUndo: YUndoState;
  }
}

const pauseBetweenSteps = 500;

/** Undo in a shared note: it takes back what this user did, and leaves what others wrote. */
export function yUndoPlugin(fragment: XmlFragment): Plugin<YUndoState> {
  let startsStep = false;
  let afterStep = false;
  let selectionBefore: KeptSelection | null = null;
  const edited = new EditedRanges();
  /** The composed word of the last change, and whether a change goes on with it. */
  let word: unknown;
  let goesOnWithWord = false;
  /** The caret was put elsewhere since this user's last change, or since one was taken back. */
  let hasLeft = false;
  /** Where what is being taken back has changed the note. */
  let takenBackAt: number | undefined;
  let shown: EditorView | undefined;
  const bindingNow = (): CollabBinding | null | undefined =>
    shown && pluginKeys.ySync.getState(shown.state)?.binding;

  return new Plugin<YUndoState>({
    key: pluginKeys.yUndo,
    state: {
      init() {
        const undoManager = new SharedUndoManager(fragment, {
          origin: pluginKeys.ySync,
          moverFor: transaction => bindingNow()!.moverFor(transaction),
          knowledge: {
            threadsOf: id => bindingNow()!.threads.of(id),
            pastedAs: id => bindingNow()!.pastedAs(id),
          },
          captureTimeout: pauseBetweenSteps,
        });
        return {
          undoManager,
          get hasUndoOps() {
            return undoManager.undoStack.length > 0;
          },
          get hasRedoOps() {
            return undoManager.redoStack.length > 0;
          },
          startStep(selection) {
            undoManager.stopCapturing();
            selectionBefore = selection;
          },
        };
      },
      apply(tr, value, before) {
        const { isTakingBack } = value.undoManager;
        if (!tr.docChanged) {
          hasLeft ||= !isTakingBack && !isAppended(tr) && !tr.selection.eq(before.selection);
          return value;
        }
        if (takenBackAt !== undefined) takenBackAt = tr.mapping.map(takenBackAt);
        else if (isTakingBack) takenBackAt = endOfChange(tr);
        if (showsShared(tr) || tr.getMeta('addToHistory') === false) {
          edited.follow(tr);
          return value;
        }
        hasLeft = false;
        const isStep = isUndoStep(tr);
        if (isAppended(tr)) {
          afterStep ||= isStep;
          edited.follow(tr);
          return value;
        }
        // However long it takes to compose a word: nobody wants half of it, or its sounds, back.
        const composed: unknown = tr.getMeta('composition');
        const { lastChange } = value.undoManager;
        goesOnWithWord = composed !== undefined && composed === word && lastChange > 0;
        word = composed ?? word;
        startsStep ||= (!edited.goesOn(tr) && !goesOnWithWord) || isStep || afterStep;
        afterStep = isStep;
        const binding = pluginKeys.ySync.getState(before)?.binding;
        const isNew = startsStep || (!goesOnWithWord && Date.now() - lastChange >= pauseBetweenSteps);
        if (binding && isNew) selectionBefore = keepSelection(binding, before);
        return value;
      },
    },
    view(view) {
      const { undoManager } = pluginKeys.yUndo.getState(view.state)!;
      shown = view;
      undoManager.on('stack-item-added', ({ stackItem }) => {
        if (stackItem.meta.has('selection')) return;
        const isTakenBack = undoManager.isTakingBack;
        const selection = isTakenBack ? bindingNow()?.beforeTransactionSelection : selectionBefore;
        stackItem.meta.set('selection', selection);
        // Who has clicked elsewhere before going back wants to see the text again, and not that place.
        stackItem.meta.set('isAtChange', isTakenBack && hasLeft);
      });
      undoManager.onTakenBack = ({ meta }) => {
        const place = meta.get('isAtChange') ? takenBackAt : undefined;
        if (place === undefined) restoreSelection(view, bindingNow(), meta.get('selection'));
        else showPlace(view, place);
        takenBackAt = undefined;
        hasLeft = false;
      };
      return {
        // Runs before the binding writes the change.
        update() {
          if (startsStep) undoManager.stopCapturing();
          else if (goesOnWithWord) undoManager.lastChange = Date.now();
          startsStep = false;
          goesOnWithWord = false;
        },
        destroy: () => undoManager.destroy(),
      };
    },
  });
}

function showPlace(view: EditorView, pos: number): void {
  const { tr } = view.state;
  const selection = textBeside(tr.doc.resolve(pos), -1);
  if (selection) view.dispatch(tr.setSelection(selection).scrollIntoView());
}

function restoreSelection(
  view: EditorView,
  binding: CollabBinding | null | undefined,
  selection: KeptSelection | null | undefined,
): void {
  const found = binding && selection && findSelection(binding, selection);
  const { tr } = view.state;
  if (!found || Math.max(found.anchor, found.head) > tr.doc.content.size) return;
  const [$anchor, $head] = [found.anchor, found.head].map(pos => tr.doc.resolve(pos));
  const areCells =
    selection.areCells &&
    [$anchor, $head].every($end => isTableCell($end.nodeAfter)) &&
    inSameTable($anchor, $head);
  tr.setSelection(areCells ? new CellSelection($anchor, $head) : TextSelection.between($anchor, $head));
  view.dispatch(lendCells(tr, view.state.selection).scrollIntoView());
}
