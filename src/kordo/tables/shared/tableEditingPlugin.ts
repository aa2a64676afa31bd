import type { ResolvedPos } from 'prosemirror-model';
import { type EditorState, Plugin, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection, cellAround, fixTables, tableEditing, tableEditingKey } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { isStill } from '../../../common/dom/isStill';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { leaveLentCells } from '../../base/tables/LentCells';
import { findAnyTable, findCellOf } from '../../base/tables/tableFinders';
import { cellOfDom, cellUnderMouse, domCellAt, domCellUnderMouse } from './domCells';
import { leaveTable } from './leaveTable';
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

/**
 * Selects cells from the pressed one to that under the pointer; with Shift from the one that has the selection. (The
 * table library's own way takes the outer cell for one of a table in it.)
 */
function selectByMouse(view: EditorView, press: MouseEvent): void {
  const { root } = view;
  const anchorOfDrag = () => tableEditingKey.getState(view.state) ?? null;
  const pressed = domCellAt(view, press.target) && domCellUnderMouse(view, press);
  /** In the anchor's table: what a cell holds belongs to it, also another table. */
  const headFor = ($anchor: ResolvedPos, event: MouseEvent): number | undefined => {
    const $cell = cellUnderMouse(view, event);
    return $cell ? findCellOf(findAnyTable($anchor)!, $cell.doc.resolve($cell.pos + 1))?.pos : undefined;
  };
  const begin = ($anchor: ResolvedPos, head: number | undefined) => {
    const { doc, tr } = view.state;
    view.dispatch(
      tr.setSelection(CellSelection.create(doc, $anchor.pos, head)).setMeta(tableEditingKey, $anchor.pos),
    );
  };
  /** What was selected when the pointer left the pressed cell. */
  let inPressed: Selection | undefined;
  let staysStill = true;
  const move = (event: Event) => {
    // The button was let go where the page doesn't hear of it, as in another window.
    if (!((event as MouseEvent).buttons & 1)) return stop(event);
    staysStill &&= isStill(press, event as MouseEvent);
    const { doc, selection, tr } = view.state;
    const anchor = anchorOfDrag();
    const $anchor = anchor === null ? pressed && cellOfDom(view, pressed) : doc.resolve(anchor);
    if (!$anchor) return stop();
    const head = headFor($anchor, event as MouseEvent);
    if (anchor === null) {
      if (head === $anchor.pos) return;
      inPressed = selection;
      begin($anchor, head);
    } else if (head !== undefined) {
      const cells = CellSelection.create(doc, anchor, head);
      if (!selection.eq(cells)) view.dispatch(tr.setSelection(cells));
    }
  };
  const stop = (end?: Event) => {
    root.removeEventListener('mouseup', stop);
    root.removeEventListener('dragstart', stop);
    root.removeEventListener('mousemove', move);
    if (view.isDestroyed || anchorOfDrag() === null) return;
    const tr = view.state.tr.setMeta(tableEditingKey, -1);
    // A press at the border of two rows would select both cells, and the next letter empty them.
    if (staysStill && end?.type === 'mouseup' && inPressed?.$head.doc === tr.doc) tr.setSelection(inPressed);
    view.dispatch(tr);
  };

  const { selection } = view.state;
  const areCells = selection instanceof CellSelection;
  const $anchor =
    press.shiftKey && (areCells ? selection.$anchorCell : pressed && cellAround(selection.$anchor));
  const head = $anchor ? headFor($anchor, press) : undefined;
  if ($anchor && (areCells || head !== $anchor.pos)) {
    begin($anchor, head);
    press.preventDefault();
  } else if (!pressed) return;
  root.addEventListener('mouseup', stop);
  root.addEventListener('dragstart', stop);
  root.addEventListener('mousemove', move);
}

/** Where a file fills its cell there is no line: the framework would put the caret into the next cell. */
function isBesideFile(view: EditorView, { target }: MouseEvent): boolean {
  if (!(target as Element).matches('td.attachment, td.attachment > .contentDOM')) return false;
  return !view.state.doc.resolve(view.posAtDOM(target as Element, 0)).nodeAfter?.isTextblock;
}

/**
 * Selections of cells, their keys, what is typed over them and their paste, and the repair of tables whose grid is broken.
 * `afterDrag` hears of several cells that were selected by the mouse.
 */
export function tableEditingPlugin(afterDrag: (view: EditorView, event: MouseEvent) => void): Plugin {
  const { spec } = tableEditing({ allowTableNodeSelection: true });
  return new Plugin({
    ...spec,
    props: {
      ...spec.props,
      handleDOMEvents: {
        mousedown(view, event) {
          if (!view.editable) return false;
          if (event.button || event.ctrlKey || event.metaKey) return false;
          selectByMouse(view, event);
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
          if (event.shiftKey || !isBesideFile(view, event)) return false;
          event.preventDefault();
          return true;
        },
        // The framework would empty all selected cells for what an input method is about to write.
        compositionstart: view => typeOverCells(view, ''),
        beforeinput(view, event) {
          // WebKit deletes before it tells that a composition starts.
          if (event.inputType === 'deleteByComposition' && leaveLentCells(view)) event.preventDefault();
          const isTyped = event.inputType === 'insertText' && !!event.data && typeOverCells(view, event.data);
          if (isTyped) event.preventDefault();
          return isTyped;
        },
      },
      handleKeyDown(view, event) {
        const { selection, tr } = view.state;
        const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
        const isText = selection instanceof TextSelection && cellAround(selection.$from);
        if (!selection.empty && !shiftKey && (isText || selection instanceof CellSelection)) {
          // From selected text an arrow key leads to its end, and not into the next cell,
          if (isText && (key === 'ArrowLeft' || key === 'ArrowRight')) return false;
          // or to the line, or cell, above or below, and not beside it.
          const side = key === 'ArrowUp' ? selection.$from : key === 'ArrowDown' && selection.$to;
          if (side && !ctrlKey && !metaKey && !altKey) {
            view.dispatch(tr.setSelection(Selection.near(side, key === 'ArrowUp' ? 1 : -1)));
            if (leaveTable(view, event)) return true;
          }
        }
        return spec.props?.handleKeyDown?.call(this, view, event);
      },
      handleTextInput: (view, _from, _to, text) => typeOverCells(view, text),
    },
    appendTransaction(transactions, old, state) {
      const isSafe = changesOnlyText(transactions);
      const repaired = isSafe ? undefined : fixTables(state, old);
      if (repaired) return repaired;
      // Readers select text over several cells; a writer's next letter would join these.
      if (state.selection instanceof TextSelection && pluginKeys.editor.getState(state)?.editable === false)
        return;
      // Against itself nothing of the document is looked through again: what is left is the selection.
      return spec.appendTransaction?.call(this, transactions as Transaction[], state as EditorState, state);
    },
  });
}
