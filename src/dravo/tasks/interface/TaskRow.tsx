/*
 * Draws one task as a row and reports what people do in it through `dispatch`, never changing the
 * task itself. After each render, layout effects fit the text area to its text, report the height,
 * put the caret back and make the keyboard focus follow `focus`. Presses, taps and keys go through
 * handlers that share `touch`, so that one gesture counts once. The caret of a row that goes while
 * it is being written in is kept in `left`, outside the component, for the next row with the same
 * id.
 */
import { type KeyboardEvent, type SyntheticEvent, useLayoutEffect, useRef } from 'react';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { isWindowLeft } from '../../../common/dom/isWindowLeft';
import { shortcutKey } from '../../../common/dom/shortcutKey';
import { loc } from '../../base/l10n/loc';
import type { Dispatch, FocusType, SelectType, TaskRecord, TasksState } from '../../base/tasks/TasksState';
import { placeAfter } from '../joinTitles';
import { AssigneeControl } from './AssigneeControl';
import { DueDateControl } from './DueDateControl';
import { TaskIcon } from './TaskIcon';
import { TextareaMirror } from './TextareaMirror';
import classes from './tasks.module.css';

interface TaskRowProps {
  task: TaskRecord;
  dispatch: Dispatch;
  lookup: TasksState['lookup'];
  tappable: boolean;
  readOnly: boolean;
  selected: boolean;
  focus: FocusType | null;
  /**
   * Called after every render, with an unchanged height too.
   */
  onLayout(id: string, height: number): void;
  lendFocus(): void;
}

const maxLength = 1024;
/** A finger that stays within these pixels taps. */
const slack = 10;

/** Where one was writing in a row that has just gone: somebody else may have put the task into another list. */
let left: { id: string; start: number; end: number } | undefined;

/** One task: its check box, title, date and person. */
export function TaskRow(props: TaskRowProps) {
  const { task, dispatch, lookup, tappable, readOnly, selected, focus, onLayout, lendFocus } = props;
  const { id, title, checked } = task;
  const field = useRef<HTMLTextAreaElement>(null);
  const mirror = useRef<TextareaMirror>(null);
  const lastFocus = useRef<FocusType | null>(null);
  /** The last touch: where it began, and whether it has stayed there. */
  const touch = useRef<{ x: number; y: number; isTap: boolean }>(null);

  // Runs after every render. The height goes back to auto first, since scrollHeight is never less
  // than the box's own height: without that, a row could grow but not shrink.
  useLayoutEffect(() => {
    const box = field.current!;
    box.style.height = 'auto';
    box.style.height = `${box.scrollHeight}px`;
    onLayout(id, box.parentElement!.offsetHeight);
  });

  // Read while rendering, when the element still has the text and caret from before this render.
  // In the effect it would be too late, as React has set the new value by then.
  const { value: written = title, selectionStart = 0, selectionEnd = 0 } = field.current ?? {};
  useLayoutEffect(() => {
    const box = field.current!;
    // One's own typing is in the element already, so `written` equals `title` and the caret is
    // left alone. Only a title changed from elsewhere needs it moved.
    if (written === title || document.activeElement !== box) return;
    const [start, end] = [selectionStart, selectionEnd].map(place => placeAfter(written, title, place));
    box.setSelectionRange(start, end);
  });

  useLayoutEffect(() => {
    const box = field.current!;
    const before = lastFocus.current;
    // Kept for the next run, so that a row blurs only when it loses the focus that it had in its
    // field, not whenever `focus` is null.
    lastFocus.current = focus;
    if (focus === 'field' && document.activeElement !== box) {
      // Read before box.focus(), as onFocus clears `left`. A row that was not left in this way
      // gets the caret at 0.
      const { start, end } = left?.id === id ? left : { start: 0, end: 0 };
      box.focus();
      box.setSelectionRange(start, end);
    } else if (!focus && before === 'field') box.blur();
  });

  useLayoutEffect(() => {
    const box = field.current!;
    // A layout effect's cleanup runs while the element is still in the document, so it can still
    // be the active one and have its selection.
    return () => {
      const { selectionStart: start, selectionEnd: end } = box;
      if (document.activeElement === box) left = { id, start, end };
    };
  }, [id]);

  /** A tap is reported as a touch and again as a click, and a touch that scrolls ends like a tap. */
  const isIgnored = ({ type }: SyntheticEvent) =>
    touch.current !== null && !(type === 'touchend' && touch.current.isTap);
  const onTap = (act: () => void) => {
    const handle = (event: SyntheticEvent) => {
      if (isIgnored(event)) return;
      // Keeps the browser from sending mouse events after the touch, and tells `press`, which
      // hears of the same touch further up, that it is dealt with.
      if (event.type === 'touchend') event.preventDefault();
      act();
    };
    return { onClick: handle, onTouchEnd: handle };
  };

  // Hears both mousedown and touchend on the row, and decides whether they select it.
  const press = (event: SyntheticEvent<HTMLElement, MouseEvent | TouchEvent>) => {
    const target = event.target as Element;
    // Buttons act for themselves. React also passes events up from portals, whose elements are not
    // inside the row's own.
    const isControl = target.closest('button') || !event.currentTarget.contains(target);
    if (event.defaultPrevented || isControl || isIgnored(event)) return;
    const { metaKey, shiftKey } = event.nativeEvent;
    let type: SelectType | undefined;
    // The order matters: the meta key toggles even in a focused row, while shift in a focused row
    // is left to the text selection. A plain press selects only an unselected row, and not when it
    // lands in the title, where it places the caret.
    if (metaKey) type = 'toggle';
    else if (shiftKey && !focus) type = 'range';
    else if (!selected && focus !== 'field' && target !== field.current) type = 'single';
    if (!type) return;
    event.preventDefault();
    event.stopPropagation();
    dispatch('select', { id, type });
  };

  const pressKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const { key, shiftKey, ctrlKey, metaKey, currentTarget: box } = event;
    if (isInputMethodKey(event.nativeEvent)) return;
    // Tab would move the focus out of the title.
    if (key === 'Tab') event.preventDefault();
    else if (key === 'Enter' && !shiftKey) {
      event.preventDefault();
      if (title) dispatch('insert', { after: id });
      else dispatch('break', { id });
    } else if ((key === 'ArrowUp' || key === 'ArrowDown') && !shiftKey) {
      const isUp = key === 'ArrowUp';
      // An empty title has nothing to measure, and one line.
      const selection = mirror.current?.getInfo(box)?.selection;
      if (selection && !(isUp ? selection.isFirstLine : selection.isLastLine)) return;
      event.preventDefault();
      dispatch('navigate', { id, direction: isUp ? -1 : 1 });
    } else if (shortcutKey(event) === 'a' && (ctrlKey || metaKey)) {
      // In an empty title there is nothing to select: one writes on.
      if (!box.value || box.selectionStart !== 0 || box.selectionEnd !== box.value.length) return;
      event.preventDefault();
      // Else the next press, which the page hears of, would be this one.
      event.stopPropagation();
      // Reached only when the whole title is selected already. The press before that returned
      // above and left the selecting to the browser.
      dispatch('select', { id, type: 'single' });
    }
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press selects the row; its controls are the buttons
    <div
      className={classes.row}
      data-checked={checked}
      data-selected={selected}
      data-focused={Boolean(focus)}
      data-tappable={tappable}
      onTouchStart={({ touches }) => {
        // A second finger starts the record anew with isTap false, so a pinch never counts as a
        // tap.
        touch.current = { x: touches[0].clientX, y: touches[0].clientY, isTap: touches.length === 1 };
      }}
      onTouchMove={({ touches: { 0: finger } }) => {
        const start = touch.current;
        // Moving by 6 and 8 pixels is a distance of 10 and still a tap; 8 and 8 is about 11.3 and
        // is not. Coming back to the start doesn't make it a tap again.
        if (start && Math.hypot(finger.clientX - start.x, finger.clientY - start.y) > slack)
          start.isTap = false;
      }}
      onPointerDown={({ pointerType }) => {
        // A real mouse ends the time in which clicks are taken for echoes of a touch.
        if (pointerType === 'mouse') touch.current = null;
      }}
      onMouseDown={press}
      onTouchEnd={press}
    >
      <button
        type="button"
        aria-pressed={checked}
        aria-label={title}
        className={classes.check}
        onMouseDown={event => event.preventDefault()}
        {...onTap(() => dispatch('mutate', { id, checked: !checked }))}
      >
        {checked && <TaskIcon shape="check" />}
      </button>
      <div className={classes.field}>
        <textarea
          ref={field}
          rows={1}
          value={title}
          readOnly={readOnly}
          data-of-note
          placeholder={checked || readOnly ? undefined : loc.t('Write task')}
          onChange={({ target }) => {
            // The app can have a longer one, which may still become shorter.
            const isShortEnough = target.value.length <= Math.max(maxLength, title.length);
            // With a title of 1030 letters the limit is 1030, otherwise 1024. What is refused is
            // not dispatched, and React puts the old title back into the field.
            if (!checked && isShortEnough) dispatch('mutate', { id, title: target.value });
          }}
          onFocus={() => {
            left = undefined;
            dispatch('focus', { id, type: 'field' });
          }}
          onBlur={event => {
            if (!isWindowLeft(event)) dispatch('focus', { id: null });
          }}
          onKeyDown={pressKey}
        />
        <TextareaMirror ref={mirror} className={classes.mirror}>
          {title}
        </TextareaMirror>
      </div>
      <DueDateControl
        task={task}
        dispatch={dispatch}
        tappable={tappable}
        readOnly={readOnly}
        isFocused={focus === 'duedate'}
        lendFocus={lendFocus}
      />
      <AssigneeControl
        task={task}
        dispatch={dispatch}
        suggestions={lookup.data}
        canAssign={lookup.enabled && !tappable && !readOnly}
        isFocused={focus === 'assignee'}
        lendFocus={lendFocus}
      />
      {tappable && !checked && (
        <button
          type="button"
          className={classes.control}
          aria-label={title}
          {...onTap(() => dispatch('open', { id }))}
        >
          <TaskIcon shape="open" />
        </button>
      )}
    </div>
  );
}
