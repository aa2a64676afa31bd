import { useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { kordoL10n } from '../../base/l10n/localizer';
import { TimeWheel, twoDigits } from './TimeWheel';

const MobileDateTimeTexts = {
  zh_CN: {
    setTime: '设置时间',
    hour: '时',
    minute: '分',
    createTaskReminder: '创建待办提醒',
    linkedTaskReminder: '已关联待办',
  },
  zh_TW: {
    setTime: '設定時間',
    hour: '時',
    minute: '分',
    createTaskReminder: '建立待辦提醒',
    linkedTaskReminder: '已關聯待辦',
  },
  en: {
    setTime: 'Set time',
    hour: 'Hour',
    minute: 'Minute',
    createTaskReminder: 'Create task reminder',
    linkedTaskReminder: 'Linked task',
  },
};

type Time = [hour: number, minute: number];

const startOfDay = (timestamp: number) => new Date(timestamp).setHours(0, 0, 0, 0);
const timeOf = (timestamp: number): Time => [
  new Date(timestamp).getHours(),
  new Date(timestamp).getMinutes(),
];
/** By the wall clock: the day on which summer time begins has fewer hours. */
const at = (day: number, time: Time) => new Date(day).setHours(...time);

interface MobileDateTimePickerProps {
  locale?: string;
  defaultValue: number;
  onChange: (timestamp: number, timeChosen: boolean) => void;
  showTime?: boolean;
  showCreateTask?: boolean;
  taskInfo?: { id?: string | null; value?: string };
  onCreateTaskClick?: () => void;
  isMinute?: boolean;
}

/** The weeks of the month that holds `day`, each day as the timestamp of its start. */
function weeksOf(day: number): number[][] {
  const first = new Date(startOfDay(day));
  first.setDate(1);
  const month = first.getMonth();
  first.setDate(1 - first.getDay());
  const weeks: number[][] = [];
  do {
    weeks.push(
      Array.from({ length: 7 }, () => {
        const current = first.getTime();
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

function MobileCalendar({ value, locale = 'zh_CN', onChange }: MobileCalendarProps) {
  const [shownMonth, setShownMonth] = useState(value);
  const [lastValue, setLastValue] = useState(value);
  if (value !== lastValue) {
    setLastValue(value);
    setShownMonth(value);
  }
  const language = locale.replace('_', '-');
  const turn = (months: number) => {
    const date = new Date(shownMonth);
    date.setDate(1);
    setShownMonth(date.setMonth(date.getMonth() + months));
  };
  const weeks = weeksOf(shownMonth);
  const weekday = new Intl.DateTimeFormat(language, { weekday: 'narrow' });
  const title = new Intl.DateTimeFormat(language, { year: 'numeric', month: 'long' }).format(shownMonth);
  return (
    <div className={`mobile-calendar ${locale === 'zh_CN' ? 'zh_CN' : 'en_US'}`}>
      <header>
        <button type="button" aria-label={kordoL10n.t('prevs')} onClick={() => turn(-1)}>
          <Icon icon={commonIcons.chevronLeft} />
        </button>
        <span aria-live="polite">{title}</span>
        <button type="button" aria-label={kordoL10n.t('next')} onClick={() => turn(1)}>
          <Icon icon={commonIcons.chevronRight} />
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
                    className={new Date(day).getMonth() === new Date(shownMonth).getMonth() ? '' : 'outside'}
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
  const [pickedDay, setDay] = useState(() => startOfDay(defaultValue));
  const [pickedTime, setTime] = useState(() => timeOf(defaultValue));
  const [timeOpen, setTimeOpen] = useState(false);
  const [timeChosen, setTimeChosen] = useState(Boolean(props.isMinute));
  const root = useRef<HTMLDivElement>(null);
  const t = MobileDateTimeTexts[locale as keyof typeof MobileDateTimeTexts] ?? MobileDateTimeTexts.zh_CN;
  useEffect(() => {
    if (!timeOpen) return;
    analyticsHelper('date_click_clock', 'note_editor_block');
    const timer = setTimeout(() => root.current?.closest('.sheet-body')?.scrollTo({ top: 0 }), 200);
    return () => clearTimeout(timer);
  }, [timeOpen]);

  const [hour, minute] = pickedTime;
  const pickTime = (...time: Time) => {
    setTime(time);
    setTimeChosen(true);
    onChange(at(pickedDay, time), true);
  };
  return (
    <div ref={root} className="mobile-date">
      {!timeOpen && (
        <MobileCalendar
          value={pickedDay}
          locale={locale}
          onChange={day => {
            setDay(day);
            onChange(at(day, pickedTime), timeChosen);
          }}
        />
      )}
      {showTime && (
        <button
          id="time-accordion"
          type="button"
          className="row"
          aria-expanded={timeOpen}
          onClick={() => setTimeOpen(!timeOpen)}
        >
          {t.setTime}
          <span>
            {!timeOpen && pickedTime.map(twoDigits).join(':')}
            <Icon icon={timeOpen ? commonIcons.chevronUp : commonIcons.chevronDown} />
          </span>
        </button>
      )}
      {showTime && timeOpen && (
        <div className="time-wheels">
          <TimeWheel label={t.hour} count={24} value={hour} onChange={picked => pickTime(picked, minute)} />
          <TimeWheel label={t.minute} count={60} value={minute} onChange={picked => pickTime(hour, picked)} />
        </div>
      )}
      {showCreateTask && !timeOpen && (
        <button type="button" className="row" onClick={onCreateTaskClick}>
          {taskInfo?.id ? t.linkedTaskReminder : t.createTaskReminder}
          <span>
            {taskInfo?.value}
            <Icon icon={commonIcons.chevronRight} />
          </span>
        </button>
      )}
    </div>
  );
}
