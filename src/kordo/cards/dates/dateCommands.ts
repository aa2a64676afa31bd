/*
 * Commands that insert a date chip and that serve the task behind one. Inserting takes two steps:
 * the chip goes in at once, and a timer later opens the picker for whatever chip stands before the
 * caret. The task commands find their chip by the task's guid, except the one for the title, which
 * only writes to the task map.
 */
import { type Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { findDateByTask, makeDatePickedCallback, updateTaskMap } from '../../base/dates/dateChips';
import { noteLives } from '../../base/editor/noteLives';
import { windowCoords } from '../../base/geometry/domGeometry';
import { hasRole } from '../../base/schema/nodeRoles';
import { showDateTimePopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { pickedCellAround } from '../../base/tables/cellTypeInfo';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { writeBehindChip } from '../../base/writer/writeBehindChip';

/** The chip goes to the selection's end, which may be in code while its start isn't. A picked value takes none. */
const inText = (selection: Selection) =>
  selection instanceof TextSelection &&
  !pickedCellAround(selection.$to) &&
  [selection.$from, selection.$to].every(({ parent }) => hasRole(parent, 'line'));

/** Opens the picker for a chip that was just inserted before the caret. */
function openPicker(view: EditorView): void {
  // This runs from a timer, so the view may be gone or the caret elsewhere. Without a chip right
  // before the caret, no picker opens.
  if (view.isDestroyed) return;
  const { to, $to } = view.state.selection;
  const chip = $to.nodeBefore;
  if (chip?.type.name !== 'date') return;
  // The caret is behind the chip: at 6, with a chip of size 1, the chip is at 5.
  const pos = to - chip.nodeSize;
  const { type, timestamp, task, newly } = chip.attrs;
  if (platform.getIsMobile()) {
    // Read before the blur, after which it would always be false.
    const wasWriting = view.hasFocus();
    view.dom.blur();
    // It comes with what draws the chip.
    const picker = import(/* webpackChunkName: 'components' */ './openMobileDatePicker');
    const request = { view, timeStamp: Date.now(), guid: null, pos, newly, wasWriting };
    void noteLives.current.inTime(picker).then(({ openMobileDatePicker }) => openMobileDatePicker(request));
    return;
  }
  // The page's scroll is added as in `DateChip`; the body's is used where the root element reports
  // 0.
  const { left, top } = windowCoords(view, pos);
  dispatchToStore(
    showDateTimePopover({
      pos: { left, top: top + 28 + (document.documentElement.scrollTop || document.body.scrollTop) },
      type,
      timestamp,
      task,
      newly,
      callback: makeDatePickedCallback(view, pos),
    }),
  );
}

export const dateCommand: CommandModule = {
  execCommand({ state: { selection, schema, tr, storedMarks }, dispatch, view }) {
    if (!inText(selection)) return false;
    if (!dispatch) return true;
    const chip = schema.nodes.date.create({ timestamp: Date.now(), newly: true });
    // Marks set for the next typed text win over those at the selection's end. They are read from
    // the state before the chip goes in.
    const marks = storedMarks ?? selection.$to.marks();
    // Inserted at the end of the selection, so selected words are kept and the chip follows them.
    dispatch(writeBehindChip(tr.insert(selection.to, chip), selection.to, marks));
    noteLives.current.setTimeout(() => openPicker(view), 100);
    return true;
  },
  queryCommandValue: ({ state: { selection } }) => inText(selection),
};

/** The host's task is gone: undo wouldn't bring it back. */
export const deleteDateTaskCommand: CommandModule<{ guid: string }> = {
  execCommand({ value, state: { tr }, dispatch, view }) {
    if (!value) return false;
    const { node, pos } = findDateByTask(view, value.guid);
    // Compared with null, since 0 is a valid position.
    if (!dispatch || !node || pos === null) return false;
    tr.step(new SetAttrsStep(pos, { ...node.attrs, task: null }));
    dispatch(tr.setMeta('addToHistory', false));
    return true;
  },
};

export const selectDateTaskCommand: CommandModule<{ guid: string }> = {
  execCommand({ value, state: { tr }, dispatch, view }) {
    if (!value) return false;
    const { pos } = findDateByTask(view, value.guid);
    if (!dispatch || pos === null) return false;
    // One position past the chip's start, so the caret is placed beside the chip and doesn't
    // select it.
    dispatch(tr.setSelection(TextSelection.create(tr.doc, pos + 1)).scrollIntoView());
    view.focus();
    return true;
  },
};

/**
 * Changes no document, so nothing is dispatched: `dispatch` only tells a real run from a question,
 * which is answered with true even without a value. The title is stored under the guid, where the
 * chip's tips look for it.
 */
export const dateTaskInfoCommand: CommandModule<{ guid: string; title: string }> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    if (!value) return false;
    updateTaskMap(null, { [value.guid]: { syncStatus: 1, title: value.title } });
    return true;
  },
};
