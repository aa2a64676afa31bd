import { useState } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { kordoL10n } from '../../l10n/localizer';
import classes from './calendar.module.css';
import { walkByArrows } from './walkByArrows';

export const startOfDay = (timestamp: number) => new Date(timestamp).setHours(0, 0, 0, 0);

/**
 * The weeks of the month that holds `day`, each day as the timestamp of its start. There are always as many: else the
 * arrows would move, and who goes on to later months would pick a day.
 */
function weeksOf(day: number): number[][] {
  const first = new Date(startOfDay(day));
  first.setDate(1);
  first.setDate(1 - first.getDay());
  return Array.from({ length: 6 }, () =>
    Array.from({ length: 7 }, () => {
      const current = startOfDay(first.getTime());
      first.setDate(first.getDate() + 1);
      return current;
    }),
  );
}

interface CalendarProps {
  value: number;
  /** Gets the start of the picked day. */
  onChange: (timestamp: number) => void;
}

const steps = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

/** A month of which one day is picked. */
export function Calendar({ value, onChange }: CalendarProps) {
  const [shownMonth, setShownMonth] = useState(value);
  const [lastValue, setLastValue] = useState(value);
  if (value !== lastValue) {
    setLastValue(value);
    setShownMonth(value);
  }
  // The host's own locale can be one that no date format takes, such as "zh_Hans_CN".
  const language = kordoL10n.activeLocale.replace('_', '-');
  const turn = (months: number) => {
    const date = new Date(shownMonth);
    date.setDate(1);
    setShownMonth(date.setMonth(date.getMonth() + months));
  };
  const weeks = weeksOf(shownMonth);
  const weekday = new Intl.DateTimeFormat(language, { weekday: 'narrow' });
  const title = new Intl.DateTimeFormat(language, { year: 'numeric', month: 'long' }).format(shownMonth);
  return (
    <div className={classes.calendar}>
      <header>
        <button type="button" aria-label={kordoL10n.t('prevs')} onClick={() => turn(-1)}>
          <Icon icon={commonIcons.chevronLeft} />
        </button>
        <span aria-live="polite">{title}</span>
        <button type="button" aria-label={kordoL10n.t('next')} onClick={() => turn(1)}>
          <Icon icon={commonIcons.chevronRight} />
        </button>
      </header>
      <table onKeyDown={event => walkByArrows(event, 'button', steps)}>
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
                    className={
                      new Date(day).getMonth() === new Date(shownMonth).getMonth()
                        ? undefined
                        : classes.outside
                    }
                    aria-pressed={day === startOfDay(value)}
                    onClick={({ currentTarget }) => {
                      // Safari leaves the focus nowhere, and Enter is to take the day.
                      if (document.activeElement === document.body)
                        currentTarget.focus({ preventScroll: true });
                      onChange(day);
                    }}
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
