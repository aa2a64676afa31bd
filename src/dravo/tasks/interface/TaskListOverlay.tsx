/*
 * Draws the task lists over the note from the shared tasks state, and sends what the user does
 * back through dispatch. Rows report their heights, which are gathered in a ref and sent on
 * together after the render. While tasks are selected, keys on the document delete them or extend
 * the selection. A comparison at the end decides which changes of the state are drawn at all.
 */
import { memo, useEffect, useRef } from 'react';
import { shortcutKey } from '../../../common/dom/shortcutKey';
import { useOpenEdit } from '../../../common/note/useNote';
import { AnchoredTooltip } from '../../../common/ui/tooltip/AnchoredTooltip';
import { noteLives } from '../../base/editor/noteLives';
import { loc } from '../../base/l10n/loc';
import type { TaskList, TasksState } from '../../base/tasks/TasksState';
import { DueDatePanel } from './DueDatePanel';
import { TaskRow } from './TaskRow';
import classes from './tasks.module.css';
import { useLentFocus } from './useLentFocus';
import { TaskFailureRow, TaskSkeletonRow } from './WaitingRows';

function Overlay(tasks: TasksState) {
  const { lists, data, selection, focus, heights, lookup, tappable, readOnly, zoom, candidate } = tasks;
  const dispatch = tasks.dispatch!;
  // A ref, since noting a height must not cause a render by itself.
  const measured = useRef<Record<string, number>>({});
  // As a boolean it keeps the key listener tied while the selection only grows or moves.
  const hasSelection = Boolean(selection.focus);
  const lendFocus = useLentFocus(focus?.type === 'duedate' || focus?.type === 'assignee');

  // A title is written with each letter; a date and a person wait to be chosen.
  useOpenEdit(focus ? noteLives : undefined, {
    close: () => {
      // blur() runs its handlers at once, so the box hears of it before the focus is cleared.
      (document.activeElement as HTMLElement | null)?.blur();
      dispatch('focus', { id: null });
    },
  });

  // Without a dependency list it runs after each render. The record is swapped for an empty one
  // before the dispatch, so heights that come in meanwhile wait for the next round; rows a and b
  // go out as one message, { a: 40, b: 24 }.
  useEffect(() => {
    const changed = measured.current;
    measured.current = {};
    if (Object.keys(changed).length) dispatch('layout', changed);
  });

  useEffect(() => {
    if (!hasSelection) return;
    const press = (event: KeyboardEvent) => {
      const target = event.target as Element;
      // What is typed into a box has nothing to do with the selected tasks, and the note deletes its lists itself.
      if (event.defaultPrevented || target.closest?.('input, textarea, [contenteditable="true"]')) return;
      if (event.key === 'Backspace' || event.key === 'Delete') {
        event.preventDefault();
        // Selected text is left alone: tasks are removed only if the document's selection is a
        // mere caret.
        if (document.getSelection()?.isCollapsed) dispatch('removeSelection');
      } else if (shortcutKey(event) === 'a' && (event.ctrlKey || event.metaKey) && target === document.body) {
        // Taken over only when no element has the keyboard; otherwise the browser's own "select
        // all" applies.
        event.preventDefault();
        dispatch('select', { type: 'all' });
      }
    };
    document.addEventListener('keydown', press);
    return () => document.removeEventListener('keydown', press);
  }, [hasSelection, dispatch]);

  const row = (list: TaskList, id: string) => {
    const selected = selection.selected.has(id);
    // While a task that another person has added is on its way, one goes on writing, in a new row too.
    const isShown = data[id] && (heights[id] !== undefined || focus?.id === id);
    // Known data alone isn't enough here: a task with neither a measured height nor the focus
    // still shows the waiting row. If both flags are set, skeleton wins over retry.
    if (list.skeleton && !isShown) return <TaskSkeletonRow key={id} selected={selected} />;
    if (list.retry && !isShown) return <TaskFailureRow key={id} selected={selected} dispatch={dispatch} />;
    // An id may stand in the sequence without a record; it takes no row then.
    if (!data[id]) return null;
    return (
      <TaskRow
        key={id}
        task={data[id]}
        dispatch={dispatch}
        lookup={lookup}
        tappable={tappable}
        readOnly={readOnly}
        selected={selected}
        focus={focus?.id === id ? focus.type : null}
        lendFocus={lendFocus}
        onLayout={(task, height) => {
          // Unchanged heights are dropped, or layout and render would set each other off without
          // end.
          if (heights[task] !== height) measured.current[task] = height;
        }}
      />
    );
  };

  // The width is divided by the zoom since the scale multiplies it again: 600 at zoom 1.5 is laid
  // out as 400 and appears as 600.
  return (
    <div className={classes.overlay}>
      {Object.values(lists).map(
        list =>
          list.position && (
            <div
              key={list.ref}
              className={classes.list}
              style={{ ...list.position, width: list.position.width / zoom, transform: `scale(${zoom})` }}
            >
              {list.sequence.map(id => row(list, id))}
            </div>
          ),
      )}
      {tasks.onDummyDueDateSelect && focus?.type === 'duedate' && (
        <DueDatePanel
          key={focus.id}
          top={tasks.onDummyDueDateSelectTop ?? 0}
          date={tasks.onDummyDueDateSelectDate ?? ''}
          onSelect={tasks.onDummyDueDateSelect}
          onClose={() => dispatch('focus', { id: null })}
        />
      )}
      {candidate.rect && <AnchoredTooltip rect={candidate.rect}>{loc.t('Change to task')}</AnchoredTooltip>}
    </div>
  );
}

/**
 * Compared by identity, so whoever changes one of these must replace the object; a change inside
 * it wouldn't be drawn. New heights or a new zoom alone don't draw either, only together with one
 * of these parts or the candidate's rect.
 */
const drawn = ['lists', 'data', 'selection', 'focus', 'lookup', 'onDummyDueDateSelect'] as const;

/** The task lists of the note, over the places that it keeps for them. */
export const TaskListOverlay = memo(
  Overlay,
  (before, now) =>
    before.candidate.rect === now.candidate.rect && drawn.every(part => before[part] === now[part]),
);
