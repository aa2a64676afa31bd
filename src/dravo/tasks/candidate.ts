/*
 * Follows one line with a check box under the mouse and turns it into a task list on demand. The
 * shared state is tasks.candidate: markCandidate sets its node, hoverCandidate adds a rect while
 * the pointer is in the strip beside the line, and unmarkCandidate clears both. The overlay shows
 * its tooltip from that rect, and convert uses up the node.
 */
import { contentSelector } from '../base/dom/emptiness';
import { matches } from '../base/dom/nodeKinds';
import { windowRect } from '../base/dom/zoom';
import type { Editor } from '../base/editor/Editor';
import { draw } from '../base/field/draw';
import { createParagraph } from '../base/paragraphs/paragraph';
import { renderTasks } from '../base/store/ComponentManager';
import { candidateMark } from '../base/tasks/candidateMark';
import type { TasksState } from '../base/tasks/TasksState';
import { allTodos, isChecked } from '../todos/todo';
import { createList } from './createList';
import { createTask } from './createTask';

const zoneWidth = 28;
const structures = 'td, th, table, li, ul, ol';

/** The line around the node, unless it is part of a table or a list. */
function lineAround(node: Node | null, field: Element): HTMLElement | null {
  // The innermost div is kept, but the climb goes on to the field, as a table or list further up
  // still rules the line out.
  let line: HTMLElement | null = null;
  for (let at = node; at && at !== field && at !== document.body; at = at.parentNode) {
    if (matches(at, structures)) return null;
    if (!line && matches(at, 'div')) line = at;
  }
  return line;
}

/** A title holds only text: a picture, a file or a locked text of the line would be gone. */
function isTaskLike(line: HTMLElement): boolean {
  const [todo] = allTodos(line);
  const isAlone = line.querySelectorAll(contentSelector).length === 1;
  if (!todo || !isAlone || line.offsetTop <= 0 || line.offsetLeft <= 0) return false;
  // Text before the check box at any level up to the line rules it out: "[ ] milk" passes, "buy [
  // ] milk" doesn't.
  for (let at: Node = todo; at !== line; at = at.parentNode!) {
    if (matches(at, structures)) return false;
    for (let before = at.previousSibling; before; before = before.previousSibling)
      if (before.textContent) return false;
  }
  return true;
}

/**
 * The old node loses its mark before the new one is stored, so one line at most is marked. The
 * rect starts as null until the pointer reaches the strip.
 */
function setCandidate(tasks: TasksState, node: HTMLElement | null): void {
  tasks.candidate.node?.removeAttribute(candidateMark);
  tasks.candidate = { node, rect: null };
  node?.setAttribute(candidateMark, '');
  renderTasks(tasks);
}

export function markCandidate({ target }: Event, tasks: TasksState, field: Element): void {
  const { node } = tasks.candidate;
  if (target === node) return;
  const line = lineAround(target as Node, field);
  const found = line && isTaskLike(line) ? line : null;
  if (found !== (node ?? null)) setCandidate(tasks, found);
}

export function unmarkCandidate({ target }: Event, tasks: TasksState): void {
  const { node } = tasks.candidate;
  // The way to the zone beside the line leads out of the line.
  if (node && !node.contains(target as Node)) setCandidate(tasks, null);
}

export function hoverCandidate({ clientX }: MouseEvent, tasks: TasksState): void {
  const { node, rect } = tasks.candidate;
  if (!node) return;
  const box = windowRect(node);
  const [left, top] = [box.left + window.scrollX, box.top + window.scrollY];
  // Counted leftwards from the line: with its edge at 100, a pointer at 80 gives 20 and is in the
  // zone, 72 is just in, 71 and 101 are out.
  const distance = box.left - clientX;
  const isInZone = distance >= 0 && distance <= zoneWidth;
  // Only crossing the border of the zone goes on; moves inside or outside it draw nothing.
  if (isInZone === Boolean(rect)) return;
  node.setAttribute(candidateMark, isInZone ? 'hover' : '');
  const zone = { x: left - zoneWidth, y: top + 2, width: zoneWidth, height: 23 };
  tasks.candidate = { node, rect: isInZone ? zone : null };
  renderTasks(tasks);
}

/** Makes a task of the line. */
export function convert(editor: Editor, tasks: TasksState): boolean {
  const { node: line } = tasks.candidate;
  if (!line || !editor.field.contains(line)) return false;
  const checked = allTodos(line).some(isChecked);
  // textContent skips br elements, so "a", br, "b" would otherwise become the title "ab".
  for (const br of line.querySelectorAll('br')) br.replaceWith('\n');
  const task = createTask({ title: line.textContent?.trim(), checked });
  draw(editor, () => line.removeAttribute(candidateMark));
  // The title and the check are read by now. The line is emptied so that createList can take it
  // over instead of splitting it.
  line.replaceChildren(...createParagraph().childNodes);
  tasks.candidate = { node: null, rect: null };
  tasks.converted = task.id;
  editor.selection.selectStart(line);
  createList(editor, task);
  return true;
}
