import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../analytics/analyticsTracker';
import { asUndoStep } from '../commands/undoSteps';
import { platform } from '../config/platform';
import { keepNode } from '../document/keptRanges';
import { hideDateTimePopover, updateDateTask } from '../store/actions';
import { dispatchToStore, editorStore, type StoreState } from '../store/editorStore';
import { writeBehindChip } from '../writer/writeBehindChip';
import { formatDateMarkupText } from './formatDateMarkupText';

export type DateChipType = 'date' | 'datetime';

export function dateChipAt({ state }: EditorView, pos: number): Node | null {
  const node = pos <= state.doc.content.size ? state.doc.nodeAt(pos) : null;
  return node?.type.name === 'date' ? node : null;
}

/** Applies what is picked for the chip at a position, wherever it has gone by then. */
export function makeDatePickedCallback(view: EditorView, pos: number) {
  const place = keepNode(view, pos, () => {
    // By now the calendar may be open for another.
    if (editorStore.getState().datetimePopover.callback === pick) dispatchToStore(hideDateTimePopover());
  });
  const pick = (type: DateChipType, timestamp: number, task?: string): void => {
    if (platform.getIsMobile() && type === 'datetime')
      analyticsHelper('date_click_clock', 'note_editor_block');
    const chip = place.isGone || !view.editable ? null : dateChipAt(view, place.from);
    if (!chip) return;
    const { tr, selection, storedMarks } = view.state;
    const { attrs } = chip;
    // What it says already is no change, which undo would take back.
    const isSame =
      attrs.type === type &&
      (attrs.task || null) === (task || null) &&
      formatDateMarkupText(attrs.timestamp, type) === formatDateMarkupText(timestamp, type);
    if (!isSame) tr.setNodeMarkup(place.from, null, { type, timestamp, ...(task ? { task } : undefined) });
    const isBehind = selection.empty && selection.from === place.from + 1;
    const next = writeBehindChip(tr, place.from, (isBehind && storedMarks) || undefined);
    view.dispatch(asUndoStep(next));
    view.focus();
  };
  return pick;
}

/** The last chip that is connected with the task. */
export function findDateByTask({ state }: Pick<EditorView, 'state'>, task: string) {
  let found: { node: Node | null; pos: number | null } = { node: null, pos: null };
  state.doc.descendants((node, pos) => {
    if (node.type.name === 'date' && node.attrs.task === task) found = { node, pos };
  });
  return found;
}

/** Lays entries over what is known of tasks, by their guid. */
export function updateTaskMap(
  state: Pick<StoreState, 'datetimePopover'> | null,
  entries: Record<string, { syncStatus: number; title: string }>,
): void {
  const { taskMap } = (state ?? editorStore.getState()).datetimePopover;
  dispatchToStore(updateDateTask({ taskMap: { ...taskMap, ...entries } as typeof taskMap }));
}
