import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { clockTime } from '../../dates/clockTime';
import { canWrite, noteLives } from '../../editor/noteLives';
import { kordoL10n } from '../../l10n/localizer';
import { narrow } from '../../text/narrow';
import { Calendar, startOfDay } from './Calendar';

/**
 * Danes write 14.05, the French 14h05 or just 14h, Americans 2:05 pm. Who writes Chinese has another colon on the key, and
 * Japanese other digits, too.
 */
const timePattern =
  '([01０１]?[0-9０-９]|[2２][0-3０-３])[:：.h]?([0-5０-５][0-9０-９])?(?:\\s*([AaPp])\\.?[Mm]\\.?)?';

/** The day at the time that was written, which the field's pattern has checked. */
function at(day: number, written: string): number {
  const [, hours, minutes, half] = new RegExp(`^${timePattern}$`).exec(written) ?? [];
  // A day alone is kept by its noon: further west its first minute belongs to the day before.
  const hour = Number(hours ?? 12);
  const isAfternoon = half?.toLowerCase() === 'p';
  return new Date(day).setHours(half ? (hour % 12) + (isAfternoon ? 12 : 0) : hour, Number(minutes ?? 0));
}

interface DateFormProps {
  start: number;
  /** What the field for the time begins with: nothing, or that of `start`. Without it there is no field. */
  time?: 'empty' | 'start';
  /** A day without a time must not be picked. */
  needsTime?: boolean;
  takesFocus?: boolean;
  onPick: (timestamp: number, hasTime: boolean) => void;
  /** The buttons. */
  children: ReactNode;
}

const focusDay = (element: HTMLFormElement | null) =>
  element?.querySelector<HTMLElement>('[aria-pressed=true]')?.focus({ preventScroll: true });

const submit = (form: HTMLFormElement) => form.querySelector<HTMLElement>('[type=submit]')?.click();

/** A day, picked from its month, and a time of day. */
export function DateForm({ start, time: begin, needsTime, takesFocus, onPick, children }: DateFormProps) {
  const [day, setDay] = useState(() => startOfDay(start));
  const [time, setTime] = useState(() => (begin === 'start' ? clockTime(new Date(start)) : ''));
  const [isChanged, setChanged] = useState(false);
  const element = useRef<HTMLFormElement>(null);
  useLayoutEffect(() => {
    if (takesFocus) focusDay(element.current);
  }, [takesFocus]);
  // Who turns back to the text, or to another note, has chosen. The panel hears of it after this, and goes.
  useEffect(() => {
    if (!isChanged) return;
    const take = (event: MouseEvent | KeyboardEvent) => {
      const { current } = element;
      const key = 'key' in event ? event.key : '';
      if (!current || key === 'Escape') return;
      if (current.closest('[role=dialog]')?.contains(event.target as Node)) return;
      // Who clicks a day while writing still has the focus in the text: there it would begin a line.
      if (key === 'Enter') {
        event.preventDefault();
        event.stopImmediatePropagation();
      }
      submit(current);
    };
    for (const type of ['mousedown', 'keydown'] as const) window.addEventListener(type, take, true);
    const close = () => element.current && canWrite() && submit(element.current);
    const untie = noteLives.current.edits.open({ close });
    return () => {
      untie();
      for (const type of ['mousedown', 'keydown'] as const) window.removeEventListener(type, take, true);
    };
  }, [isChanged]);
  return (
    <form
      ref={element}
      className={form.form}
      data-picker=""
      // On a day that isn't chosen yet, the key chooses it.
      onKeyDown={event => {
        if (event.key !== 'Enter' || !(event.target as Element).matches('[aria-pressed=true]')) return;
        event.preventDefault();
        submit(event.currentTarget);
      }}
      onSubmit={event => {
        event.preventDefault();
        const written = narrow(time.trim());
        onPick(at(day, written), written !== '');
      }}
    >
      <Calendar
        value={day}
        onChange={picked => {
          setDay(picked);
          setChanged(true);
        }}
      />
      {begin && (
        <label className={form.field}>
          {kordoL10n.t('Timepicker:set time')}
          <input
            className={form.input}
            value={time}
            placeholder="--:--"
            inputMode="numeric"
            pattern={`\\s*${timePattern}\\s*`}
            required={needsTime}
            onChange={event => {
              setTime(event.target.value);
              setChanged(true);
            }}
          />
        </label>
      )}
      {children}
    </form>
  );
}
