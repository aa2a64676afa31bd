import { type EditorState, Plugin, type Transaction } from 'prosemirror-state';
import { CellSelection, fixTables, tableEditing } from 'prosemirror-tables';
import { Mapping } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { isCut } from '../../base/editor/sharedMetas';
import { typeOverCells } from './typeOverCells';

/** Text that changes inside one block can't break the grid of a table. */
function changesOnlyText(transactions: readonly Transaction[]): boolean {
  return transactions.every(tr =>
    tr.steps.every((step, i) => {
      let isText = false;
      const doc = tr.docs[i + 1] ?? tr.doc;
      step.getMap().forEach((_oldStart, _oldEnd, start, end) => {
        const $start = doc.resolve(start);
        isText = $start.parent.isTextblock && end <= $start.end();
      });
      return isText;
    }),
  );
}

/** Cells that were cut stay selected: what is pasted next goes over them, and not over their neighbours. */
function keepCutCells(
  transactions: readonly Transaction[],
  { selection }: EditorState,
  { doc, tr }: EditorState,
) {
  if (!(selection instanceof CellSelection) || !transactions.some(isCut)) return null;
  const mapping = new Mapping(transactions.flatMap(({ mapping: { maps } }) => maps));
  return tr.setSelection(selection.map(doc, mapping));
}

type MouseHandler = (view: EditorView, event: MouseEvent) => unknown;

/**
 * Selections of cells, their keys, what is typed over them and their paste, and the repair of tables whose grid is broken.
 * `afterDrag` hears of several cells that were selected by the mouse.
 */
export function tableEditingPlugin(afterDrag: (view: EditorView, event: MouseEvent) => void): Plugin {
  const { spec } = tableEditing({ allowTableNodeSelection: true });
  const select = spec.props?.handleDOMEvents?.mousedown as unknown as MouseHandler;
  return new Plugin({
    ...spec,
    props: {
      ...spec.props,
      handleDOMEvents: {
        mousedown(view, event) {
          if (!view.editable) return false;
          select(view, event);
          if (event.button || event.ctrlKey || event.metaKey) return false;
          const before = view.state.selection;
          const { root } = view;
          const end = (up: Event) => {
            root.removeEventListener('mouseup', end);
            root.removeEventListener('dragstart', end);
            const { selection } = view.state;
            const isOfCells = selection instanceof CellSelection && selection.ranges.length > 1;
            if (up.type === 'mouseup' && isOfCells && (event.shiftKey || !selection.eq(before)))
              afterDrag(view, up as MouseEvent);
          };
          root.addEventListener('mouseup', end);
          root.addEventListener('dragstart', end);
          return false;
        },
        // The framework would empty all selected cells for what an input method is about to write.
        compositionstart: view => typeOverCells(view, ''),
        beforeinput(view, event) {
          const isTyped = event.inputType === 'insertText' && !!event.data && typeOverCells(view, event.data);
          if (isTyped) event.preventDefault();
          return isTyped;
        },
      },
      handleTextInput: (view, _from, _to, text) => typeOverCells(view, text),
    },
    appendTransaction(transactions, old, state) {
      const isSafe = changesOnlyText(transactions);
      const repaired = isSafe ? undefined : fixTables(state, old);
      if (repaired) return repaired;
      const cut = keepCutCells(transactions, old, state);
      if (cut) return cut;
      // Against itself nothing of the document is looked through again: what is left is the selection.
      return spec.appendTransaction?.call(this, transactions as Transaction[], state as EditorState, state);
    },
  });
}
