import { getZoom, windowRect } from '../base/dom/zoom';
import type { Editor } from '../base/editor/Editor';
import { draw } from '../base/field/draw';
import { noSelection, type TaskList, type TasksState } from '../base/tasks/TasksState';
import { leaveGoneTask } from './leaveList';
import { listWith } from './listWith';
import { allPlaceholders, idsOf, refOf, setIds } from './placeholder';
import { notifyHost, removeTasks } from './taskData';
import { waitWithSkeleton } from './waitWithSkeleton';

const usualHeight = 36;
const gap = 8;
const lastGap = 2;

export const rowHeight = ({ heights }: TasksState, id: string): number => heights[id] ?? usualHeight;

export const rowStep = (tasks: TasksState, id: string): number => rowHeight(tasks, id) + gap;

type Lists = TasksState['lists'];

/** In the page, where the lists are drawn. Nowhere while the note isn't shown. */
function positionOf(placeholder: HTMLElement): TaskList['position'] {
  if (!placeholder.getClientRects().length) return null;
  const { left, top, width } = windowRect(placeholder);
  return {
    left: Math.round(left + window.scrollX),
    top: Math.round(top + window.scrollY),
    width: Math.round(width),
  };
}

function removeList(placeholder: HTMLElement): void {
  const parent = placeholder.parentElement!;
  if (!parent.matches('div') || parent.childNodes.length > 1) placeholder.remove();
  else if (parent.previousSibling || parent.nextSibling) parent.remove();
  else placeholder.replaceWith(document.createElement('br'));
}

const storedIn = ({ field }: Editor) => new Set(allPlaceholders(field).flatMap(idsOf));

/** The host had them deleted here, as another person did so, who has taken that back. */
function takeBack(tasks: TasksState, editor: Editor): void {
  if (!tasks.withdrawn.size || !editor.realtime?.changedByOthers) return;
  for (const id of storedIn(editor)) if (!tasks.stored.has(id)) tasks.withdrawn.delete(id);
}

function noteStored(tasks: TasksState, editor: Editor, isReload: boolean): void {
  const { stored: before, withdrawn, leftAt } = tasks;
  tasks.stored = storedIn(editor);
  for (const id of isReload ? [] : before)
    if (!tasks.stored.has(id) && !withdrawn.has(id)) leftAt.set(id, performance.now());
}

/** Takes the tasks that the host has deleted out of the note, and lists that have none. */
function prune(tasks: TasksState, editor: Editor): void {
  for (const placeholder of allPlaceholders(editor.field)) {
    const ids = idsOf(placeholder);
    const left = ids.filter(id => !tasks.withdrawn.has(id));
    if (left.length && left.length === ids.length) continue;
    if (ids.length) editor.dispatchChange();
    if (left.length) draw(editor, () => setIds(placeholder, left));
    else if (editor.undoRedo) editor.undoRedo.tidyUp(() => removeList(placeholder));
    else removeList(placeholder);
  }
}

/** The lists as the note has them now, each with its room. */
function readLists(tasks: TasksState, editor: Editor): Lists {
  const lists: Lists = {};
  const placeholders = allPlaceholders(editor.field);
  draw(editor, () => {
    for (const placeholder of placeholders) {
      // The browser copies elements as it formats them.
      if (lists[refOf(placeholder)]) placeholder.dataset.ref = String(tasks.nonce++);
      const ref = refOf(placeholder);
      const sequence = idsOf(placeholder).filter(id => !tasks.withdrawn.has(id));
      const { place = document.createRange() } = tasks.lists[ref] ?? {};
      place.selectNode(placeholder);
      lists[ref] = { ...tasks.lists[ref], ref, sequence, position: null, place };
      const height = sequence.reduce((sum, id) => sum + rowStep(tasks, id), lastGap - gap);
      const room = `${Math.max(height, 0)}px`;
      if (placeholder.style.height !== room) placeholder.style.height = room;
    }
  });
  for (const placeholder of placeholders) lists[refOf(placeholder)].position = positionOf(placeholder);
  return lists;
}

const idsIn = (lists: Lists) => new Set(Object.values(lists).flatMap(({ sequence }) => sequence));

/** Tells the host of the tasks that have left the note, and of those that have come into it. */
function tellHost(tasks: TasksState, editor: Editor, before: Set<string>, now: Set<string>): void {
  const { absent, withdrawn } = tasks;
  const gone = [...before].filter(id => !now.has(id) && !absent.has(id) && !withdrawn.has(id));
  // Whoever has taken them out of a shared note tells it: here they may come back, or stand in another list.
  if (gone.length && !editor.realtime?.changedByOthers) {
    console.log('[_layout] remove cleanup', gone);
    removeTasks(editor, gone);
  }
  const come = [...now].filter(id => absent.has(id));
  const records = come.flatMap(id => tasks.data[id] ?? absent.get(id) ?? []);
  for (const id of come) absent.delete(id);
  if (!records.length) return;
  tasks.data = { ...tasks.data, ...Object.fromEntries(records.map(record => [record.id, record])) };
  notifyHost(editor, 'create', records);
}

/** A list that comes back may be one whose tasks never arrived. */
function askForMissing(tasks: TasksState, editor: Editor, before: Set<string>): void {
  const missing: string[] = [];
  for (const list of Object.values(tasks.lists)) {
    const unknown = list.sequence.filter(id => !tasks.data[id]);
    if (!unknown.length) Object.assign(list, { skeleton: false, retry: false });
    const isAsked = (list.skeleton || list.retry) && unknown.every(id => before.has(id));
    if (!unknown.length || isAsked) continue;
    missing.push(...unknown);
    waitWithSkeleton(tasks, list);
  }
  if (missing.length) notifyHost(editor, 'get', missing);
}

const summaryOf = (lists: Lists) =>
  JSON.stringify(Object.values(lists).map(({ ref, sequence, position }) => [ref, sequence, position]));

export interface LayoutOptions {
  /** The note was loaded anew: lists that are gone were not deleted by anybody. */
  isReload?: boolean;
}

/** Brings the lists, and the host, into line with the placeholders in the note. True: something is different now. */
export function layout(tasks: TasksState, editor: Editor, { isReload = false }: LayoutOptions = {}): boolean {
  const { readOnly } = editor;
  takeBack(tasks, editor);
  if (!readOnly) prune(tasks, editor);
  noteStored(tasks, editor, isReload);
  const [before, lists, zoom] = [tasks.lists, readLists(tasks, editor), getZoom()];
  if (summaryOf(lists) === summaryOf(before) && zoom === tasks.zoom && readOnly === tasks.readOnly)
    return false;
  Object.assign(tasks, { lists, zoom, readOnly });
  for (const { ref, waitTimer } of Object.values(before))
    if (!lists[ref]) clearTimeout(waitTimer ?? undefined);
  const [known, ids] = [idsIn(before), idsIn(lists)];
  tellHost(tasks, editor, isReload ? ids : known, ids);
  askForMissing(tasks, editor, known);
  const { id, type } = tasks.focus ?? {};
  const [left, list] = [listWith({ lists: before }, id), listWith(tasks, id)];
  // A row's date panel or menu goes with the row.
  if (!list?.position) tasks.focus = null;
  if (left && !list && type === 'field' && !isReload) leaveGoneTask(editor, left);
  if ([...tasks.selection.selected].some(id => !ids.has(id))) tasks.selection = noSelection();
  return true;
}
