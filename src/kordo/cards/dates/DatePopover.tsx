import { useState } from 'react';
import form from '../../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../../common/ui/popover/FloatingPanel';
import { editorConfig } from '../../base/config/editorConfig';
import type { DateChipType } from '../../base/dates/dateChips';
import { noteLives } from '../../base/editor/noteLives';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideDateTimePopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import type { DatetimePopoverState } from '../../base/store/slices/popovers/datetimePopover';
import { useStoreValue } from '../../base/store/useStoreValue';
import { Calendar, startOfDay } from '../../base/widgets/forms/Calendar';

const two = (value: number) => String(value).padStart(2, '0');

/** By the wall clock. */
const timeOf = (timestamp: number) => {
  const date = new Date(timestamp);
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
};

const timePattern = '([01]?[0-9]|2[0-3]):?([0-5][0-9])';

/** The day at the time that was written, which the field's pattern has checked. */
function at(day: number, written: string): number {
  const [, hours, minutes] = new RegExp(`^${timePattern}$`).exec(written) ?? [];
  return new Date(day).setHours(Number(hours ?? 0), Number(minutes ?? 0));
}

const close = () => {
  dispatchToStore(hideDateTimePopover());
};

function DatePicker({ pos, type, timestamp, task, callback }: DatetimePopoverState) {
  const start = timestamp ?? Date.now();
  const [day, setDay] = useState(() => startOfDay(start));
  const [time, setTime] = useState(() => (type === 'datetime' ? timeOf(start) : ''));
  const pick = (event: React.FormEvent) => {
    event.preventDefault();
    const written = time.trim();
    const pickedType: DateChipType = written ? 'datetime' : 'date';
    callback?.(pickedType, at(day, written), task);
    close();
  };
  const anchor = () => new DOMRect(pos.left, pos.top - document.documentElement.scrollTop - 8, 0, 0);
  return (
    <FloatingPanel
      label={kordoL10n.t('date click')}
      anchor={anchor}
      onClose={close}
      note={{ lives: noteLives }}
    >
      <form className={form.form} onSubmit={pick}>
        <Calendar value={day} locale={editorConfig.getConfig().locale} onChange={setDay} />
        <label className={form.field}>
          {kordoL10n.t('Timepicker:set time')}
          <input
            className={form.input}
            value={time}
            placeholder="--:--"
            inputMode="numeric"
            pattern={`\\s*${timePattern}\\s*`}
            onChange={event => setTime(event.target.value)}
          />
        </label>
        <button type="submit" className={`${form.button} ${form.primary}`}>
          {kordoL10n.t('date popover ok')}
        </button>
      </form>
    </FloatingPanel>
  );
}

/** Where a desktop user picks the date of a chip, and a time if there is one. */
export function DatePopover() {
  const popover = useStoreValue(state => state.datetimePopover);
  return popover.show && <DatePicker key={`${popover.pos.left} ${popover.pos.top}`} {...popover} />;
}
