import { keydownHandler } from 'prosemirror-keymap';
import type { Slice } from 'prosemirror-model';
import {
  type Command,
  type EditorState,
  Plugin,
  PluginKey,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { asUndoStep } from '../../base/commands/undoSteps';
import { isShiftHeld } from '../../base/editor/frameworkInternals';
import { asPaste } from '../../base/editor/sharedMetas';
import { isLi } from '../../base/lists/listItems';
import { markerKind } from '../../base/schema/markerGroupFinder';
import { hasRole } from '../../base/schema/nodeRoles';
import { typeInfoOf } from '../../base/tables/cellTypeInfo';
import { findAnyCell } from '../../base/tables/tableFinders';
import { spareSelection } from '../../base/writer/lendSelection';
import { splitParagraphAtCaret } from '../keys/splitParagraphAtCaret';
import { addNextBox } from './addNextBox';
import { removeJoinedBoxes } from './joinedBoxes';

const log = getLogger('todo');

/** The position of the check box that is pressed. Where text was selected up to one, the click is that of the line. */
function boxAt(view: EditorView, { clientX, clientY, target }: MouseEvent): number | null {
  if (!view.editable || !(target instanceof Element) || !target.closest('vq-todo')) return null;
  try {
    const at = view.posAtCoords({ left: clientX, top: clientY });
    if (!at || at.inside < 0) return null;
    return view.state.doc.nodeAt(at.inside)?.type.name === 'todo' ? at.inside : null;
  } catch (error) {
    log.warn('xxx---handleTodoMouseEvent--error', error);
    return null;
  }
}

export function todoClickHandler(view: EditorView, event: MouseEvent): boolean {
  const pos = boxAt(view, event);
  if (pos === null) return false;
  event.preventDefault();
  spareSelection(view);
  const { tr, doc } = view.state;
  view.dispatch(asUndoStep(tr.setNodeAttribute(pos, 'checked', !doc.nodeAt(pos)?.attrs.checked)));
  return true;
}

/** Goes on with a box on the next line; on a line with nothing but a box the list of them ends. */
const todoEnter: Command = (state, dispatch, view) => {
  const { selection, schema, storedMarks } = state;
  const { $from, empty } = selection;
  const line = $from.parent;
  if (!empty || line.type.name !== 'p' || line.firstChild?.type.name !== 'todo') return false;
  // A numbered task is parted as its item.
  if ($from.depth > 1 && isLi($from.node(-1)) && !$from.index(-1)) return false;
  const summary = markerKind(line) ? line.attrs.summary : null;
  const hasText = line.childCount > 1;
  if (hasText && $from.parentOffset === 0) {
    dispatch?.(state.tr.insert($from.before(), schema.nodes.p.create({ summary })).scrollIntoView());
    return true;
  }
  const marks = storedMarks ?? ($from.parentOffset ? $from.marks() : []);
  if (!hasText) {
    dispatch?.(state.tr.delete($from.start(), $from.start() + 1).ensureMarks(marks));
    return true;
  }
  return splitParagraphAtCaret(
    view,
    state,
    dispatch &&
      ((tr: Transaction) => {
        const start = tr.selection.$from.start();
        addNextBox(tr, $from, marks);
        tr.setSelection(TextSelection.create(tr.doc, start + 1)).ensureMarks(marks);
        dispatch(tr.scrollIntoView());
      }),
  );
};

/** Takes away the empty task above a done one, whose words would lose their tick when they are joined to it. */
const todoBackspace: Command = ({ selection, tr }, dispatch) => {
  const { $from, empty } = selection;
  if (!empty || $from.parentOffset !== 1 || !$from.nodeBefore?.attrs.checked) return false;
  const isNumbered = $from.depth > 1 && isLi($from.node(-1)) && !$from.index(-1);
  const task = $from.before(isNumbered ? -1 : undefined);
  const above = $from.doc.resolve(task).nodeBefore;
  const line = isNumbered && above?.childCount === 1 ? above.firstChild : above;
  if (line?.type.name !== 'p' || line.childCount !== 1 || line.firstChild?.type.name !== 'todo') return false;
  dispatch?.(tr.delete(task - above!.nodeSize, task).scrollIntoView());
  return true;
};

/** Pastes right after a box, without the shape of the box's line. */
export function todoPasteHandler(
  view: { state: EditorState; shiftKey?: boolean },
  _event: unknown,
  slice: Slice,
  _extra?: unknown,
  dispatch?: (tr: Transaction) => void,
): boolean {
  const { tr, selection } = view.state;
  const { $from, empty } = selection;
  if (!empty || $from.nodeBefore?.type.name !== 'todo') return false;
  // Cells go into cells, and a column of boxes takes nothing else.
  const cell = findAnyCell($from);
  const isForCells = hasRole(slice.content.firstChild, 'table', 'row', 'cell');
  if (cell && (isForCells || typeInfoOf(cell.node).type === 'checkBox')) return false;
  const single =
    slice.openStart === 0 &&
    slice.openEnd === 0 &&
    slice.content.childCount === 1 &&
    slice.content.firstChild;
  if (single) tr.replaceSelectionWith(single, !!view.shiftKey);
  else tr.replaceSelection(slice);
  dispatch?.(asUndoStep(asPaste(tr)).scrollIntoView());
  return true;
}

/** Check boxes at the start of lines outside check lists. */
export const todoPlugin = () =>
  new Plugin({
    key: new PluginKey('todo'),
    appendTransaction: removeJoinedBoxes,
    props: {
      handleDOMEvents: {
        mousedown(view, event) {
          if (event.button || boxAt(view, event) === null) return false;
          event.preventDefault();
          return true;
        },
        click: todoClickHandler,
      },
      handleKeyDown: keydownHandler({ Enter: todoEnter, Backspace: todoBackspace }),
      handlePaste: (view, event, slice) =>
        todoPasteHandler(
          { state: view.state, shiftKey: isShiftHeld(view) },
          event,
          slice,
          null,
          view.dispatch,
        ),
    },
  });
