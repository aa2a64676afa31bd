/*
 * Shows a task's assignee as a button, with a menu to look up, change or remove the person.
 * Whether the menu is open is decided outside: a click dispatches the focus, which comes back as
 * isFocused. Typed text goes out as a lookup and its results return as suggestions; a choice
 * dispatches a mutation and then gives up the focus. Only the query, the place of the menu and two
 * flags about closing are kept here.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { Avatar } from '../../base/components/Avatar';
import { loc } from '../../base/l10n/loc';
import type { Box, Dispatch, Suggestion, TaskRecord } from '../../base/tasks/TasksState';
import { SuggestionMenu } from './SuggestionMenu';
import { TaskIcon } from './TaskIcon';
import classes from './tasks.module.css';

interface AssigneeControlProps {
  task: TaskRecord;
  dispatch: Dispatch;
  suggestions: Suggestion[];
  canAssign: boolean;
  isFocused: boolean;
  /** Its panel takes the keyboard. */
  lendFocus(): void;
}

const nowhere: Box = { x: 0, y: 0, width: 0, height: 0 };

/** Who does the task; a click looks for somebody else. */
export function AssigneeControl(props: AssigneeControlProps) {
  const { task, dispatch, suggestions, canAssign, isFocused, lendFocus } = props;
  const { id, assigneeId, assigneeName } = task;
  const [query, setQuery] = useState('');
  const [anchor, setAnchor] = useState(nowhere);
  const button: RefObject<HTMLButtonElement | null> = useRef(null);
  // True from the closing of the menu until the next timer, long enough for the mousedown that
  // closed it to reach the button.
  const justClosed = useRef(false);
  // Carries that flag from mousedown to click, since the button may be held down until after the
  // timer.
  const pressClosed = useRef(false);

  // The control stays mounted when its menu closes, so the old query would still be there at the
  // next opening.
  useEffect(() => {
    if (!isFocused) setQuery('');
  }, [isFocused]);

  // Stands after the hooks, which React needs to run in the same order in each render.
  if (!assigneeId && !canAssign) return null;

  const leave = () => dispatch('focus', { id: null });
  const assign = (person: Suggestion | null) => {
    dispatch('mutate', { id, assigneeName: person?.title ?? null, assigneeId: person?.id ?? null });
    leave();
  };
  const toggleMenu = () => {
    // The press that closed the menu ends in a click on its button.
    const hasClosed = justClosed.current || pressClosed.current;
    // Used up by one click, so that the next one opens the menu again.
    pressClosed.current = false;
    if (hasClosed) return;
    if (isFocused) {
      leave();
      return;
    }
    // Comes before the dispatch, as the menu's text box takes the keyboard once it is mounted.
    lendFocus();
    const { x, y, width, height } = button.current!.getBoundingClientRect();
    // The shift leaves a gap: a button at y 100 with height 20 gets its menu at 125 if that fits
    // below.
    setAnchor({ x, y: y + 5, width, height });
    dispatch('focus', { id, type: 'assignee' });
  };
  const close = () => {
    justClosed.current = true;
    setTimeout(() => {
      justClosed.current = false;
    });
    if (isFocused) leave();
  };

  return (
    <>
      <button
        ref={button}
        type="button"
        className={classes.control}
        data-focused={isFocused}
        disabled={!canAssign}
        aria-label={assigneeName || loc.t('Add assignee')}
        onMouseDown={event => {
          // Keeps the press from moving the keyboard focus to the button.
          event.preventDefault();
          pressClosed.current = justClosed.current;
        }}
        onClick={toggleMenu}
      >
        {assigneeId ? <Avatar initial={[...(assigneeName ?? '')][0] ?? ' '} /> : <TaskIcon shape="person" />}
      </button>
      {isFocused && (
        <SuggestionMenu
          autoFocus
          rect={anchor}
          items={query ? suggestions : []}
          onSelect={assign}
          onClose={close}
          header={
            <>
              {assigneeId && (
                <button type="button" className={classes.item} onClick={() => assign(null)}>
                  <TaskIcon shape="person" />
                  {loc.t('Unassign')}
                </button>
              )}
              <input
                className={classes.query}
                value={query}
                placeholder={loc.t(assigneeId ? 'Reassign task' : 'Add assignee')}
                onChange={({ target }) => {
                  setQuery(target.value);
                  // An emptied box asks for nothing, and the menu gets no items while the query is
                  // empty.
                  if (target.value) dispatch('lookup', { query: target.value });
                }}
              />
            </>
          }
        />
      )}
    </>
  );
}
