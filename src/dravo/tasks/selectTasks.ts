/*
 * Works out which tasks are selected, from a press on a row or from a text selection in the note.
 * Each way ends in a new TaskSelection with the task where a range starts, the one where it ends
 * and the set of ids, which replaces the one in the state; the focus is cleared with it, so a task
 * is either being written in or selected.
 */
import type { Editor } from '../base/editor/Editor';
import { selectNodeContents } from '../base/range/rangePoints';
import { renderTasks } from '../base/store/ComponentManager';
import { noSelection, type SelectType, type TaskSelection, type TasksState } from '../base/tasks/TasksState';
import { listWith } from './listWith';
import { allPlaceholders } from './placeholder';

const selectOne = (id: string): TaskSelection => ({ anchor: id, focus: id, selected: new Set([id]) });

/**
 * Set.delete tells whether the id was there. Taking c out of a,c leaves a as the start of a later
 * range; taking out the last one leaves null.
 */
function toggled({ selected: before }: TaskSelection, id: string): TaskSelection {
  const selected = new Set(before);
  const isAdded = !selected.delete(id);
  if (isAdded) selected.add(id);
  const current = isAdded ? id : ([...selected][0] ?? null);
  return { anchor: current, focus: current, selected };
}

/**
 * A range starts at the last anchor or else at the task in focus, and stays within one list. In
 * a,b,c,d from d to b the sorted indexes are 1 and 3, and slice(1, 4) takes b,c,d.
 */
function upTo(tasks: TasksState, id: string): TaskSelection {
  const anchor = tasks.selection.anchor ?? tasks.focus?.id;
  const list = listWith(tasks, id);
  if (!list) return noSelection();
  if (!anchor) return selectOne(id);
  if (listWith(tasks, anchor) !== list) return noSelection();
  const [from, to] = [list.sequence.indexOf(anchor), list.sequence.indexOf(id)].sort((a, b) => a - b);
  return { anchor, focus: id, selected: new Set(list.sequence.slice(from, to + 1)) };
}

/** The rest of the list, and after that all of the note. */
function more(tasks: TasksState, editor: Editor): TaskSelection {
  const { focus, selected } = tasks.selection;
  const sequence = listWith(tasks, focus)?.sequence ?? [];
  // With b selected of a,b,c the whole list comes next. With all three selected, or none, the
  // sizes rule this out and the note's text is selected instead.
  if (selected.size < sequence.length && [...selected].every(id => sequence.includes(id)))
    return { anchor: focus, focus, selected: new Set(sequence) };
  selectNodeContents(editor.field);
  return noSelection();
}

export function selectTasks(tasks: TasksState, editor: Editor, type: SelectType, id: string): void {
  const selections: Record<SelectType, () => TaskSelection> = {
    toggle: () => toggled(tasks.selection, id),
    range: () => upTo(tasks, id),
    single: () => selectOne(id),
    all: () => more(tasks, editor),
  };
  // This comes before the focus is cleared, since a range may start there. Only the chosen
  // function runs: more() changes the text selection.
  const selection = selections[type]?.() ?? noSelection();
  // Tasks and text aren't selected together this way.
  if (type !== 'all') {
    (document.activeElement as HTMLElement | null)?.blur();
    document.getSelection()?.collapse(document.body, 0);
  }
  tasks.selection = selection;
  tasks.focus = null;
  renderTasks(tasks);
}

/** A text selection takes in the lists that it goes across. */
export function selectByRange(tasks: TasksState, range: Range, editor: Editor): void {
  const { focus, selection } = tasks;
  // A caret has something to draw only if it ends a selection or a focus.
  if (range.collapsed) {
    if (selection.focus) tasks.selection = noSelection();
    else if (focus) tasks.focus = null;
    else return;
    renderTasks(tasks);
    return;
  }
  const isInside = (placeholder: HTMLElement) => {
    // The range around the placeholder has to lie within the text selection with both its ends;
    // touching is not enough.
    const place = document.createRange();
    place.selectNode(placeholder);
    return (
      range.compareBoundaryPoints(Range.START_TO_START, place) <= 0 &&
      range.compareBoundaryPoints(Range.END_TO_END, place) >= 0
    );
  };
  const ids = allPlaceholders(editor.field)
    .filter(isInside)
    .flatMap(({ dataset }) => tasks.lists[Number(dataset.ref)]?.sequence ?? []);
  const selected = new Set(ids);
  const last = ids.at(-1) ?? null;
  // With equal sizes one unknown id is enough to tell two sets apart. An unchanged set keeps its
  // anchor.
  const hasChanged = selected.size !== selection.selected.size || ids.some(id => !selection.selected.has(id));
  tasks.focus = null;
  if (hasChanged) tasks.selection = { anchor: last, focus: last, selected };
  if (hasChanged || focus) renderTasks(tasks);
}
