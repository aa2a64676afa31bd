import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { daysLater } from '../../base/dates/daysLater';
import { noteLives } from '../../base/editor/noteLives';
import { loc } from '../../base/l10n/loc';
import classes from './tasks.module.css';

interface DueDatePanelProps {
  top: number;
  date: string;
  onSelect(value: string | number): void;
  onClose(): void;
}

/** The row that the panel belongs to, with the gaps beside it. */
const rowHeight = 48;

export function DueDatePanel({ top, date, onSelect, onClose }: DueDatePanelProps) {
  const [typed, setTyped] = useState(date);
  const panel = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const { offsetHeight: height, style } = panel.current!;
    const fitsBelow = top + height <= window.innerHeight;
    style.top = `${fitsBelow ? top : Math.max(top - rowHeight - height, 0)}px`;
  }, [top]);

  // Tab leads on from there to its buttons and the date; it would lead to the next task.
  useLayoutEffect(() => panel.current!.focus({ preventScroll: true }), []);

  useEffect(() => {
    const press = ({ key }: KeyboardEvent) => key === 'Escape' && onClose();
    document.addEventListener('keydown', press);
    return () => document.removeEventListener('keydown', press);
  }, [onClose]);

  // Who turns to something else, also by Tab, or to another note, has chosen. The rows' buttons see to the panel themselves.
  useEffect(() => {
    const isChosen = typed && typed !== date;
    const leave = ({ defaultPrevented, target }: Event) => {
      if (panel.current?.contains(target as Node)) return;
      if (isChosen) onSelect(typed);
      else if (!defaultPrevented) onClose();
    };
    for (const type of ['mousedown', 'focusin']) document.addEventListener(type, leave);
    const untie = noteLives.current.edits.open({ close: () => isChosen && onSelect(typed) });
    return () => {
      untie();
      for (const type of ['mousedown', 'focusin']) document.removeEventListener(type, leave);
    };
  }, [typed, date, onSelect, onClose]);

  const choices: [text: string, value: () => string | number][] = [
    ['Clear', () => 'clear'],
    ['Today', () => Date.now()],
    ['Yesterday', () => daysLater(Date.now(), -1)],
    ['Tomorrow', () => daysLater(Date.now(), 1)],
  ];
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label={loc.t('Due Date')}
      tabIndex={-1}
      className={classes.datePanel}
      data-picker=""
    >
      {choices.map(([text, value]) => (
        <button type="button" key={text} onClick={() => onSelect(value())}>
          {text}
        </button>
      ))}
      <input
        type="date"
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={event => {
          if (event.key !== 'Enter' || !typed) return;
          // It would reach the text, which gets the keyboard back.
          event.preventDefault();
          onSelect(typed);
        }}
      />
      <button type="button" onClick={() => typed && onSelect(typed)}>
        OK
      </button>
    </div>
  );
}
