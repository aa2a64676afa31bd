/*
 * Lets the user choose a day in a calendar and a time on two wheels, and reports both as one
 * timestamp. Day and time are separate states that start from `defaultValue`, so a change of one
 * is combined with the other as it stands. Opening the time row hides the calendar and the task
 * row and shows the wheels. Each pick is reported at once, along with whether a time was
 * deliberately chosen.
 */
import { useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { twoDigits } from '../../base/dates/clockTime';
import { kordoL10n } from '../../base/l10n/localizer';
import { Calendar, startOfDay } from '../../base/widgets/forms/Calendar';
import { TimeWheel } from './TimeWheel';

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

/** A host's locale can name the region too, as "en_US" does. */
const textsOf = (locale = '') => MobileDateTimeTexts[locale as keyof typeof MobileDateTimeTexts];

type Time = [hour: number, minute: number];

/**
 * Hours and minutes in the device's time zone.
 */
const timeOf = (timestamp: number): Time => [
  new Date(timestamp).getHours(),
  new Date(timestamp).getMinutes(),
];
/** By the wall clock: the day on which summer time begins has fewer hours. */
const at = (day: number, time: Time) => new Date(day).setHours(...time);

interface MobileDateTimePickerProps {
  locale?: string;
  defaultValue: number;
  /**
   * `timeChosen` stays false while just days are picked, so the caller can tell a chosen time from
   * the one that came with `defaultValue`.
   */
  onChange: (timestamp: number, timeChosen: boolean) => void;
  showTime?: boolean;
  showCreateTask?: boolean;
  taskInfo?: { id?: string | null; value?: string };
  onCreateTaskClick?: () => void;
  isMinute?: boolean;
}

/** A day, a time if one is wanted, and a task that reminds of it. */
export default function MobileDateTimePicker(props: MobileDateTimePickerProps) {
  const { locale, defaultValue, onChange, showTime, showCreateTask, taskInfo, onCreateTaskClick } = props;
  // `defaultValue` is read on the first render; a later change of the prop doesn't move the
  // picker.
  const [pickedDay, setDay] = useState(() => startOfDay(defaultValue));
  const [pickedTime, setTime] = useState(() => timeOf(defaultValue));
  const [timeOpen, setTimeOpen] = useState(false);
  // Starts true with `isMinute`, and nothing sets it back to false.
  const [timeChosen, setTimeChosen] = useState(Boolean(props.isMinute));
  const root = useRef<HTMLDivElement>(null);
  // A locale such as `en_US` is no key of the table and gives undefined, so the texts of the
  // active locale are used.
  const t = textsOf(locale) ?? textsOf(kordoL10n.activeLocale);
  useEffect(() => {
    if (!timeOpen) return;
    analyticsHelper('date_click_clock', 'note_editor_block');
    // Waits 200 ms before it scrolls the sheet's body to the top; closing the row or unmounting
    // sooner cancels that.
    const timer = setTimeout(() => root.current?.closest('.sheet-body')?.scrollTo({ top: 0 }), 200);
    return () => clearTimeout(timer);
  }, [timeOpen]);

  const [hour, minute] = pickedTime;
  // Each wheel passes its new number with the other's current one: with 10:30 on the 5th, picking
  // hour 11 reports 11:30 on the 5th. The timestamp is built from the argument because
  // `pickedTime` keeps its old value until the next render.
  const pickTime = (...time: Time) => {
    setTime(time);
    setTimeChosen(true);
    onChange(at(pickedDay, time), true);
  };
  return (
    <div ref={root} className="mobile-date">
      {!timeOpen && (
        <Calendar
          value={pickedDay}
          onChange={day => {
            // The new day is likewise taken from the argument below, not from `pickedDay`, which
            // is still the old one.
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
