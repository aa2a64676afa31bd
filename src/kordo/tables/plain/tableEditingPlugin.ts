import { type EditorState, Plugin, type Transaction } from 'prosemirror-state';
import { fixTables, tableEditing } from 'prosemirror-tables';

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

/** Selections of cells, their keys and their paste, and the repair of tables whose grid is broken. */
export function tableEditingPlugin(): Plugin {
  const { spec } = tableEditing({ allowTableNodeSelection: true });
  return new Plugin({
    ...spec,
    appendTransaction(transactions, old, state) {
      const isSafe = changesOnlyText(transactions);
      const repaired = isSafe ? undefined : fixTables(state, old);
      if (repaired) return repaired;
      // Against itself nothing of the document is looked through again: what is left is the selection.
      return spec.appendTransaction?.call(this, transactions as Transaction[], state as EditorState, state);
    },
  });
}
