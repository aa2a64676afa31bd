/*
 * Lets a phone user pick a day from a month grid and, if wanted, a time of day. Day and time are
 * held apart, the day as the timestamp of its local midnight and the time as `HH:MM` text, and are
 * added up whenever either is picked. The calendar keeps only the month being looked at and hands
 * picked days up. Opening the time field hides the calendar and the task button.
 */
import { useState } from 'react';
import { analyticsHelper } from '../../base/analytics/analyticsPlugin';

const texts = {
  zh_CN: { setTime: '设置时间', createTaskReminder: '创建待办提醒', linkedTaskReminder: '已关联待办' },
  zh_TW: { setTime: '設定時間', createTaskReminder: '建立待辦提醒', linkedTaskReminder: '已關聯待辦' },
  en: { setTime: 'Set time', createTaskReminder: 'Create task reminder', linkedTaskReminder: 'Linked task' },
};

const minute = 60_000;
const two = (value: number) => String(value).padStart(2, '0');
/**
 * `setHours` returns the changed timestamp, here local midnight, so two moments of one day give
 * equal numbers.
 */
const startOfDay = (timestamp: number) => new Date(timestamp).setHours(0, 0, 0, 0);
const timeOf = (timestamp: number) => {
  const date = new Date(timestamp);
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
};
/**
 * Milliseconds since midnight: `09:30` gives (9 * 60 + 30) * 60,000 = 34,200,000.
 */
const timeOfDay = (time: string) => {
  const [hours, minutes] = time.split(':').map(Number);
  return (hours * 60 + minutes) * minute;
};

interface MobileDateTimePickerProps {
  locale?: string;
  defaultValue: number;
  onChange: (timestamp: number, timeChosen: boolean) => void;
  showTime?: boolean;
  showCreateTask?: boolean;
  taskInfo?: { id?: string | null; value?: string };
  onCreateTaskClick?: () => void;
  /**
   * Only sets whether the time counts as chosen at the start.
   */
  isMinute?: boolean;
}

/** The weeks of the month that holds `day`, each day as the timestamp of its start. */
function weeksOf(day: number): number[][] {
  const first = new Date(startOfDay(day));
  first.setDate(1);
  // Noted before the step back to Sunday, which may land in the month before.
  const month = first.getMonth();
  // Day 0 is the last of the month before. If the 1st is a Wednesday, `getDay()` is 3 and day -2
  // is the Sunday three days earlier.
  first.setDate(1 - first.getDay());
  const weeks: number[][] = [];
  // The test comes after each week, since the first may begin in the month before. With 30 days
  // from a Wednesday, the weeks start on -2, 5, 12, 19 and 26; the next Sunday is in another month
  // and ends the loop.
  do {
    weeks.push(
      Array.from({ length: 7 }, () => {
        const current = first.getTime();
        // Stepping by date rather than by 24 hours stays at midnight when the clocks change.
        first.setDate(first.getDate() + 1);
        return current;
      }),
    );
  } while (first.getMonth() === month);
  return weeks;
}

interface MobileCalendarProps {
  value: number;
  locale?: string;
  onChange: (timestamp: number) => void;
}

export function MobileCalendar({ value, locale = 'zh_CN', onChange }: MobileCalendarProps) {
  const [shown, setShown] = useState(value);
  const [lastValue, setLastValue] = useState(value);
  // A newly picked value brings its month into view, while paging alone leaves the value as it is.
  // Setting state while rendering makes React render again before it shows the old month.
  if (value !== lastValue) {
    setLastValue(value);
    setShown(value);
  }
  // `Intl` takes `zh-CN` and throws on `zh_CN`.
  const language = locale.replace('_', '-');
  const turn = (months: number) => {
    const date = new Date(shown);
    // From 31 January, one month on would be 31 February, which rolls over into March. The 1st
    // exists in every month.
    date.setDate(1);
    setShown(date.setMonth(date.getMonth() + months));
  };
  const weeks = weeksOf(shown);
  const weekday = new Intl.DateTimeFormat(language, { weekday: 'narrow' });
  const title = new Intl.DateTimeFormat(language, { year: 'numeric', month: 'long' }).format(shown);
  return (
    <div className={`mobile-calendar ${locale === 'zh_CN' ? 'zh_CN' : 'en_US'}`}>
      <header>
        <button type="button" aria-label="‹" onClick={() => turn(-1)}>
          ‹
        </button>
        <span aria-live="polite">{title}</span>
        <button type="button" aria-label="›" onClick={() => turn(1)}>
          ›
        </button>
      </header>
      <table>
        <thead>
          <tr>
            {weeks[0].map(day => (
              <th key={day}>{weekday.format(day)}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {weeks.map(week => (
            <tr key={week[0]}>
              {week.map(day => (
                <td key={day}>
                  <button
                    type="button"
                    className={new Date(day).getMonth() === new Date(shown).getMonth() ? '' : 'outside'}
                    aria-pressed={day === startOfDay(value)}
                    onClick={() => onChange(day)}
                  >
                    {new Date(day).getDate()}
                  </button>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/** A day, a time if one is wanted, and a task that reminds of it. */
export default function MobileDateTimePicker(props: MobileDateTimePickerProps) {
  const { locale, defaultValue, onChange, showTime, showCreateTask, taskInfo, onCreateTaskClick } = props;
  // The default is read on the first render only; after that the picker keeps its own day and
  // time.
  const [day, setDay] = useState(() => startOfDay(defaultValue));
  const [time, setTime] = useState(() => timeOf(defaultValue));
  const [isTimeOpen, setTimeOpen] = useState(false);
  // Once a time has been picked this stays true, so days picked later are reported with it as
  // well.
  const [timeChosen, setTimeChosen] = useState(Boolean(props.isMinute));
  const t = texts[locale as keyof typeof texts] ?? texts.zh_CN;
  return (
    <div className="mobile-date">
      {!isTimeOpen && (
        <MobileCalendar
          value={day}
          locale={locale}
          onChange={picked => {
            setDay(picked);
            // `day` still holds the old value in this render, so the sum uses `picked`.
            onChange(picked + timeOfDay(time), timeChosen);
          }}
        />
      )}
      {showTime && (
        <section id="time-accordion">
          <button
            type="button"
            className="row"
            aria-expanded={isTimeOpen}
            onClick={() => {
              if (!isTimeOpen) analyticsHelper('date_click_clock', 'note_editor_block');
              setTimeOpen(!isTimeOpen);
            }}
          >
            {t.setTime} <span>{isTimeOpen ? '▴' : `${time} ▾`}</span>
          </button>
          {isTimeOpen && (
            <input
              type="time"
              value={time}
              aria-label={t.setTime}
              onChange={event => {
                const picked = event.target.value;
                // A cleared field gives an empty text, which `timeOfDay` would turn into `NaN`.
                // The last time stays.
                if (!picked) return;
                setTime(picked);
                setTimeChosen(true);
                onChange(day + timeOfDay(picked), true);
              }}
            />
          )}
        </section>
      )}
      {showCreateTask && !isTimeOpen && (
        <button type="button" className="row" onClick={onCreateTaskClick}>
          {taskInfo?.id ? t.linkedTaskReminder : t.createTaskReminder}
          <span>{taskInfo?.value} ›</span>
        </button>
      )}
    </div>
  );
}
